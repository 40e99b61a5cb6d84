import { parseRecords, isRecord, fillDefaults } from '@/core/parseRecords'
import type { Routine, RoutineAction, RoutineCondition, RoutineTrigger } from './types'

/** The fields of a routine that the user edits. */
export type RoutineForm = Omit<Routine, 'id'>

export const emptyRoutine = (): RoutineForm => ({
  routineName: '',
  description: '',
  enabled: true,
  triggers: [],
  conditions: [],
  actions: [],
})

export const parseRoutines = (answer: unknown) =>
  parseRecords<Routine>(answer, 'id', emptyRoutine())

export function parseRoutineForm(answer: unknown): RoutineForm {
  if (!isRecord(answer)) throw new TypeError('Unexpected response from the hub')
  const { routineName, description, enabled, triggers, conditions, actions } = fillDefaults(
    answer as unknown as Routine,
    emptyRoutine(),
  )
  return {
    routineName,
    description,
    enabled,
    triggers: parseRecords<RoutineTrigger>(triggers, null, { config: {} }),
    conditions: parseRecords<RoutineCondition>(conditions, null, { config: {} }),
    actions: parseRecords<RoutineAction>(actions, null, { config: {}, delayMs: 0 }),
  }
}

/**
 * A routine needs a name and a trigger, because without a trigger it never runs. Conditions and
 * actions are optional.
 */
export const isRoutineComplete = ({ routineName, triggers }: RoutineForm) =>
  routineName.trim() !== '' && triggers.length > 0

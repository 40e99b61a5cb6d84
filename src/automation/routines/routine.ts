import { hubList, isRecord, withDefaults } from '@/core/hubList'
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

export const routinesOf = (answer: unknown) => hubList<Routine>(answer, 'id', emptyRoutine())

export function routineFormOf(answer: unknown): RoutineForm {
  if (!isRecord(answer)) throw new TypeError('Unexpected response from the hub')
  const { routineName, description, enabled, triggers, conditions, actions } = withDefaults(
    answer as unknown as Routine,
    emptyRoutine(),
  )
  return {
    routineName,
    description,
    enabled,
    triggers: hubList<RoutineTrigger>(triggers, null, { config: {} }),
    conditions: hubList<RoutineCondition>(conditions, null, { config: {} }),
    actions: hubList<RoutineAction>(actions, null, { config: {}, delayMs: 0 }),
  }
}

/**
 * A routine needs a name and a trigger, because without a trigger it never runs. Conditions and
 * actions are optional.
 */
export const isRoutineComplete = ({ routineName, triggers }: RoutineForm) =>
  routineName.trim() !== '' && triggers.length > 0

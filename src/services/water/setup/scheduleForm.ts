import type { IrrigationSchedule, PoolSchedule, ZoneSchedule } from '../types'

/**
 * The form has the duration in minutes, but the hub stores seconds. A schedule can also have no
 * duration.
 */
type Form<T extends ZoneSchedule> = Omit<T, 'id' | 'durationSeconds'> & { minutes?: number | null }
export type ScheduleForm = Form<ZoneSchedule>
export type IrrigationScheduleForm = Form<IrrigationSchedule>
export type PoolScheduleForm = Form<PoolSchedule>

const newIrrigationSchedule: IrrigationScheduleForm = {
  scheduleName: '',
  cronExpression: '0 6 * * *',
  minutes: 10,
  checkWeather: true,
  skipIfRainForecast: true,
  skipIfRainMm: 5,
  checkWaterLevel: true,
  minWaterLevel: 10,
  autoRefill: false,
  enabled: true,
}
const newPoolSchedule: PoolScheduleForm = {
  scheduleName: '',
  scheduleType: 'FILTRATION',
  cronExpression: '0 6 * * *',
  minutes: 60,
  enabled: true,
}

export const irrigationFormOf = (schedule: ZoneSchedule | null) =>
  formOf(schedule, newIrrigationSchedule)
export const poolFormOf = (schedule: ZoneSchedule | null) => formOf(schedule, newPoolSchedule)

/**
 * Returns the fields of the form, from the stored schedule or, for a new schedule, from `defaults`.
 * A field that the stored schedule lacks stays missing until the user fills it in.
 */
function formOf<F extends ScheduleForm>(schedule: ZoneSchedule | null, defaults: F): F {
  if (!schedule) return { ...defaults }
  const stored = { ...schedule, minutes: minutesOf(schedule.durationSeconds) } as object
  return Object.fromEntries(Object.entries(stored).filter(([name]) => name in defaults)) as F
}

/** Rounds to two decimal places. That is precise enough to get the same number of seconds back. */
const minutesOf = (seconds: number | null | undefined) =>
  seconds === null || seconds === undefined ? undefined : Math.round((seconds / 60) * 100) / 100

export function scheduleOf({ minutes, ...fields }: ScheduleForm): Omit<ZoneSchedule, 'id'> {
  const hasDuration = minutes !== null && minutes !== undefined
  return { ...fields, ...(hasDuration && { durationSeconds: Math.round(minutes * 60) }) }
}

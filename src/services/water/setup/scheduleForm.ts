import type { IrrigationSchedule, PoolSchedule, ZoneSchedule } from '../types'

/** People think in minutes, the hub in seconds. A schedule may have no duration at all. */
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

/** Only what the form asks for; what a stored schedule lacks stays lacking until it is filled in. */
function formOf<F extends ScheduleForm>(schedule: ZoneSchedule | null, fresh: F): F {
  if (!schedule) return { ...fresh }
  const stored = { ...schedule, minutes: minutesOf(schedule.durationSeconds) } as object
  return Object.fromEntries(Object.entries(stored).filter(([name]) => name in fresh)) as F
}

/** Two places tell every second apart. */
const minutesOf = (seconds: number | null | undefined) =>
  seconds === null || seconds === undefined ? undefined : Math.round((seconds / 60) * 100) / 100

export function scheduleOf({ minutes, ...fields }: ScheduleForm): Omit<ZoneSchedule, 'id'> {
  const hasDuration = minutes !== null && minutes !== undefined
  return { ...fields, ...(hasDuration && { durationSeconds: Math.round(minutes * 60) }) }
}

/*
 * Irrigation and pool have the same structure: zones in which something runs, started by the user
 * or by a schedule.
 */

/** A device that belongs to a zone. */
export interface ZoneDevice {
  id: string
  deviceId: string
  device?: { deviceName?: string | null } | null
  config?: Record<string, unknown>
}
export interface ZoneSensor extends ZoneDevice {
  sensorRole: string
  enabled?: boolean
}
export interface ZoneOutput extends ZoneDevice {
  outputRole: string
}
export interface IrrigationWaterSource extends ZoneDevice {
  sourceType: string
}

export interface ZoneSchedule {
  id: string
  scheduleName: string
  /** Five fields: minute, hour, day of the month, month, weekday. */
  cronExpression: string
  durationSeconds?: number | null
  enabled: boolean
}
export interface IrrigationSchedule extends ZoneSchedule {
  checkWeather: boolean
  skipIfRainForecast: boolean
  /** Millimetres. */
  skipIfRainMm: number | null
  checkWaterLevel: boolean
  /** Per cent. */
  minWaterLevel: number | null
  autoRefill: boolean
}
export interface PoolSchedule extends ZoneSchedule {
  scheduleType: string
}

/** The current state of a zone. */
interface ZoneRuntime {
  /**
   * The current mode. It takes precedence over the zone's own `mode`, which is the one that the
   * user has set.
   */
  mode: string
  running: boolean
  startedAt: string | null
}
export interface IrrigationRuntime extends ZoneRuntime {
  rainDelayUntil: string | null
  leakDetected: boolean
}
export interface PoolRuntime extends ZoneRuntime {
  maintenanceUntil: string | null
  chemicalAlert: boolean
  temperatureAlert: boolean
}

/** A zone of irrigation or the pool, with the fields that the shared pages use. */
export interface WaterZone {
  id: string
  zoneName: string
  icon: string
  /** `OFF`, `MANUAL`, `AUTO`, or while paused `RAIN_DELAY` (irrigation) or `MAINTENANCE` (pool). */
  mode: string
  enabled: boolean
  sortOrder: number
  config: Record<string, unknown> | null
  sensors: ZoneSensor[]
  outputs: ZoneOutput[]
  waterSources?: IrrigationWaterSource[]
  schedules: (ZoneSchedule & Partial<IrrigationSchedule & PoolSchedule>)[]
  runtime: (ZoneRuntime & Partial<IrrigationRuntime & PoolRuntime>) | null
}
export interface IrrigationZone extends WaterZone {
  waterSources: IrrigationWaterSource[]
  schedules: IrrigationSchedule[]
  runtime: IrrigationRuntime | null
}
export interface PoolZone extends WaterZone {
  waterSources?: undefined
  schedules: PoolSchedule[]
  runtime: PoolRuntime | null
}

/** The fields of a zone that the user can edit. */
export type ZoneFields = Pick<WaterZone, 'zoneName' | 'icon' | 'mode'>

export interface ZoneLogEntry {
  id: string
  /** Such as `ZONE_STARTED`. Newer hubs may send types that this client doesn't know. */
  eventType: string
  details: Record<string, unknown> | null
  createdAt: string
}

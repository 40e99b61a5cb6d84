/* Irrigation and pool are of one make: zones in which something runs, by hand or by schedule. */

/** A device of the home that serves a zone. */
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

/** What a zone is doing now. */
interface ZoneRuntime {
  /** Counts before the zone's own, which is what people have set. */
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

/** A zone of either kind, as far as their common screens read it. */
export interface WaterZone {
  id: string
  zoneName: string
  icon: string
  /** `OFF`, `MANUAL`, `AUTO`, or the pause of its kind: `RAIN_DELAY` or `MAINTENANCE`. */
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

/** What people say of a zone themselves. */
export type ZoneFields = Pick<WaterZone, 'zoneName' | 'icon' | 'mode'>

export interface ZoneLogEntry {
  id: string
  /** Such as `ZONE_STARTED`; hubs may know more than this client. */
  eventType: string
  details: Record<string, unknown> | null
  createdAt: string
}

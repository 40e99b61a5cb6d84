/*
 * Builds the irrigation and pool zones from small helpers that fill in the fields the zones have
 * in common. Zones carry device ids together with written-out device names, with no lookup in the
 * device list. Each zone states its mode twice, once itself and once through the helper for its
 * idle runtime, and the two must agree. The sample log is separate and takes just the schedules of
 * a zone.
 */
import type {
  IrrigationSchedule,
  IrrigationZone,
  PoolSchedule,
  PoolZone,
  ZoneLogEntry,
} from '@/services/water/types'

/* The irrigation zones of the garden, and the zones of the pool. */

const HOUR = 3_600_000

/**
 * The name is a copy, so when a device is renamed, it has to be changed here as well.
 */
const zoneDevice = (deviceId: string, deviceName: string) => ({
  id: `${deviceId}-serves`,
  deviceId,
  device: { deviceName },
})
/**
 * The role is part of the id because one device can fill several roles: `pool-water` is listed
 * three times, for example as `pool-water-PH`. This id must follow the spread to replace the one
 * from zoneDevice.
 */
const sensor = (deviceId: string, deviceName: string, sensorRole: string, enabled = true) => ({
  ...zoneDevice(deviceId, deviceName),
  id: `${deviceId}-${sensorRole}`,
  sensorRole,
  enabled,
})
/**
 * Keeps the id from zoneDevice, which lacks the role, so a device should be listed as an output
 * only once.
 */
const output = (deviceId: string, deviceName: string, outputRole: string) => ({
  ...zoneDevice(deviceId, deviceName),
  outputRole,
})
const commonFields = { enabled: true, config: null }

/**
 * Takes minutes but stores seconds: 20 becomes 1200. Schedules that differ in other fields
 * override them after spreading the result, as the vegetable beds do with `checkWaterLevel`.
 */
const irrigationSchedule = (
  id: string,
  scheduleName: string,
  cronExpression: string,
  minutes: number,
): IrrigationSchedule => ({
  id,
  scheduleName,
  cronExpression,
  durationSeconds: minutes * 60,
  enabled: true,
  checkWeather: true,
  skipIfRainForecast: true,
  skipIfRainMm: 5,
  checkWaterLevel: false,
  minWaterLevel: 10,
  autoRefill: false,
})

/**
 * Describes a zone at rest, with no run, rain delay or leak. `mode` must be the same as that of
 * the zone.
 */
const idleIrrigation = (mode: string): IrrigationZone['runtime'] => ({
  mode,
  running: false,
  startedAt: null,
  rainDelayUntil: null,
  leakDetected: false,
})

/**
 * The lawn's cron expression `30 5 * * 1,3,5` means 5:30 on Mondays, Wednesdays and Fridays. The
 * heat wave schedule is switched off by the `enabled` that follows its spread.
 */
export const irrigationOfHome = (): IrrigationZone[] => [
  {
    ...commonFields,
    id: 'lawn',
    zoneName: 'Front Lawn',
    icon: 'grass',
    mode: 'AUTO',
    sortOrder: 1,
    sensors: [
      sensor('lawn-soil', 'Lawn Soil', 'SOIL_MOISTURE'),
      sensor('weather-station', 'Weather Station', 'RAIN_GAUGE'),
    ],
    outputs: [output('lawn-sprinklers', 'Lawn Sprinklers', 'VALVE')],
    waterSources: [{ ...zoneDevice('water-meter', 'Water Meter'), sourceType: 'WATER_METER' }],
    schedules: [
      irrigationSchedule('lawn-mornings', 'Early mornings', '30 5 * * 1,3,5', 20),
      { ...irrigationSchedule('lawn-heat', 'Heat wave', '0 21 * * *', 10), enabled: false },
    ],
    runtime: idleIrrigation('AUTO'),
  },
  {
    ...commonFields,
    id: 'beds',
    zoneName: 'Vegetable Beds',
    icon: 'potted_plant',
    mode: 'MANUAL',
    sortOrder: 2,
    sensors: [sensor('weather-station', 'Weather Station', 'TEMPERATURE', false)],
    outputs: [output('bed-drip', 'Vegetable Bed Drip', 'PUMP')],
    waterSources: [{ ...zoneDevice('rain-barrel', 'Rain Barrel'), sourceType: 'WATER_TANK' }],
    schedules: [
      {
        ...irrigationSchedule('beds-evenings', 'Evenings', '0 19 * * *', 15),
        checkWaterLevel: true,
      },
    ],
    runtime: idleIrrigation('MANUAL'),
  },
  {
    ...commonFields,
    id: 'hedge',
    zoneName: 'Hedge',
    icon: 'forest',
    mode: 'OFF',
    sortOrder: 3,
    sensors: [],
    outputs: [],
    waterSources: [],
    schedules: [],
    runtime: idleIrrigation('OFF'),
  },
]

const poolSchedule = (
  id: string,
  scheduleName: string,
  cronExpression: string,
  minutes: number,
  scheduleType: string,
): PoolSchedule => ({
  id,
  scheduleName,
  cronExpression,
  durationSeconds: minutes * 60,
  scheduleType,
  enabled: true,
})

const idlePool = (mode: string): PoolZone['runtime'] => ({
  mode,
  running: false,
  startedAt: null,
  maintenanceUntil: null,
  chemicalAlert: false,
  temperatureAlert: false,
})

/**
 * Filtration starts daily at 7:00 and lasts 180 minutes, so until 10:00. The backwash runs on
 * Sundays at 15:00 for 10 minutes.
 */
export const poolOfHome = (): PoolZone[] => [
  {
    ...commonFields,
    id: 'main-pool',
    zoneName: 'Main Pool',
    icon: 'pool',
    mode: 'AUTO',
    sortOrder: 1,
    sensors: [
      sensor('pool-water', 'Pool Water', 'WATER_TEMPERATURE'),
      sensor('pool-water', 'Pool Water', 'PH'),
      sensor('pool-water', 'Pool Water', 'ORP'),
    ],
    outputs: [
      output('pool-pump', 'Pool Pump', 'FILTER_PUMP'),
      output('chlorine-doser', 'Chlorine Doser', 'CHLORINE_DOSER'),
    ],
    schedules: [
      poolSchedule('filter-days', 'Morning filtration', '0 7 * * *', 180, 'FILTRATION'),
      poolSchedule('backwash', 'Backwash', '0 15 * * 0', 10, 'BACKWASH'),
    ],
    runtime: idlePool('AUTO'),
  },
  {
    ...commonFields,
    id: 'hot-tub',
    zoneName: 'Hot Tub',
    icon: 'hot_tub',
    mode: 'OFF',
    sortOrder: 2,
    sensors: [],
    outputs: [],
    schedules: [],
    runtime: idlePool('OFF'),
  },
]

/** Sample log entries from the time before the hub was started, newest first. */
export const sampleZoneLog = (schedules: { scheduleName: string }[]): ZoneLogEntry[] =>
  schedules.slice(0, 1).flatMap(({ scheduleName }) =>
    [1, 2, 3].flatMap((days) => {
      // Accepts fractions of an hour. For the first day the stop lies 24 hours back and the start
      // 24.3, which makes a run of 18 minutes.
      const at = (hours: number) => new Date(Date.now() - hours * HOUR).toISOString()
      // The stop comes before its run to keep the newest first. The ids depend on the day alone,
      // so they're unique within one log but repeat in the log of another zone. Without schedules
      // the log is empty.
      return [
        { id: `stop-${days}`, eventType: 'ZONE_STOPPED', details: null, createdAt: at(days * 24) },
        {
          id: `run-${days}`,
          eventType: 'SCHEDULE_RUN',
          details: { scheduleName },
          createdAt: at(days * 24 + 0.3),
        },
      ]
    }),
  )

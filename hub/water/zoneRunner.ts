import { randomUUID } from 'node:crypto'
import type { WaterService } from '@/services/water/service'
import type { WaterZone, ZoneLogEntry } from '@/services/water/types'
import type { SentValue } from '../home/home'
import { sampleZoneLog } from '../home/water'
import type { Hub } from '../hub'
import { parseCron } from '../routineRules'

type Runtime = NonNullable<WaterZone['runtime']>

/** A measured value that raises an alarm for all zones while it is bad. */
export interface Watch {
  valueId: string
  isBad: (value: unknown) => boolean
  flag: 'leakDetected' | 'chemicalAlert' | 'temperatureAlert'
  raised: string
  cleared: string
  /** The alarm also stops all running zones. */
  stops?: boolean
}

const MAX_LOG_ENTRIES = 500

/**
 * Starts zones on request and by schedule, and stops them when their time is over. An alarm with
 * `stops` ends all runs as well. Each change is reported to clients.
 */
export function createZoneRunner(
  hub: Hub,
  service: WaterService,
  zones: WaterZone[],
  watches: Watch[],
) {
  const { home, emit, after, every, faults, internalEvents, simulateActivity } = hub
  const { name, pause } = service
  const logs = new Map(zones.map(({ id, schedules }) => [id, sampleZoneLog(schedules)]))
  /**
   * The current run of each zone, by zone id. Stopping or restarting a zone doesn't cancel the
   * timeout of its earlier run. So when a timeout fires, it first checks that its own run is still
   * stored here. Without this check, it would stop the new run too early.
   */
  const runs = new Map<string, object>()

  const logOf = ({ id }: WaterZone) => logs.get(id) ?? []

  function addLogEntry(
    zone: WaterZone,
    eventType: string,
    details: ZoneLogEntry['details'] = null,
  ) {
    const entry = { id: randomUUID(), eventType, details, createdAt: new Date().toISOString() }
    logs.set(zone.id, [entry, ...logOf(zone)].slice(0, MAX_LOG_ENTRIES))
  }
  function updateRuntime(zone: WaterZone, changes: Partial<Runtime>) {
    const runtime = Object.assign(zone.runtime!, changes)
    zone.mode = runtime.mode
    const update = { zoneId: zone.id, ...runtime }
    faults.sendValueEvent(() => emit(`${name}:zone_updated`, update))
  }
  function switchOutputs(zone: WaterZone, on: boolean) {
    for (const { deviceId } of zone.outputs) home.command(deviceId, 'on_off', on, 'automation')
  }

  function start(zone: WaterZone, seconds: number, eventType = 'ZONE_STARTED', details = {}) {
    const run = {}
    runs.set(zone.id, run)
    switchOutputs(zone, true)
    addLogEntry(zone, eventType, { durationSeconds: seconds, ...details })
    updateRuntime(zone, { running: true, startedAt: new Date().toISOString() })
    after(seconds * 1000, () => {
      if (runs.get(zone.id) === run) stop(zone)
    })
  }
  function stop(zone: WaterZone) {
    if (!runs.delete(zone.id)) return
    switchOutputs(zone, false)
    addLogEntry(zone, 'ZONE_STOPPED')
    updateRuntime(zone, { running: false, startedAt: null })
  }

  /** Sets the mode of a zone. If the zone is paused, a different mode also ends the pause. */
  function setMode(zone: WaterZone, mode: string) {
    if (mode === 'OFF') stop(zone)
    const isPaused = mode === pause.mode
    if (zone.mode === pause.mode && !isPaused) addLogEntry(zone, `${pause.mode}_ENDED`)
    updateRuntime(zone, { mode, [pause.until]: isPaused ? zone.runtime![pause.until] : null })
  }
  function pauseFor(zone: WaterZone, ms: number) {
    const until = new Date(Date.now() + ms).toISOString()
    const previousMode = zone.mode === pause.mode ? 'AUTO' : zone.mode
    stop(zone)
    addLogEntry(zone, `${pause.mode}_STARTED`, { until })
    updateRuntime(zone, { mode: pause.mode, [pause.until]: until })
    after(ms, () => {
      if (zone.runtime![pause.until] === until) setMode(zone, previousMode)
    })
  }

  internalEvents.on('value', (value: SentValue) => {
    const watch = watches.find(({ valueId }) => valueId === value.id)
    if (!watch) return
    const { isBad, flag, raised, cleared, stops } = watch
    const hasAlarm = isBad(value.currentValue)
    if (zones.every(({ runtime }) => !!runtime![flag] === hasAlarm)) return
    const event = hasAlarm ? raised : cleared
    for (const zone of zones) {
      if (hasAlarm && stops) stop(zone)
      zone.runtime![flag] = hasAlarm
      addLogEntry(zone, event.toUpperCase())
    }
    emit(`${name}:${event}`, {})
  })

  function runSchedules() {
    const now = new Date()
    const weatherValues = home.devices.find(({ id }) => id === 'weather-station')?.values
    const rain = Number(
      weatherValues?.find(({ valueKey }) => valueKey === 'rain_today')?.currentValue,
    )
    for (const zone of zones.filter(({ mode }) => mode === 'AUTO')) {
      for (const schedule of zone.schedules) {
        const { scheduleName, cronExpression, durationSeconds, enabled } = schedule
        if (!enabled || !parseCron(cronExpression)?.(now)) continue
        const isWet = schedule.checkWeather && rain > (schedule.skipIfRainMm ?? Infinity)
        if (isWet) addLogEntry(zone, 'SCHEDULE_SKIPPED', { scheduleName, rain })
        else start(zone, durationSeconds ?? 0, 'SCHEDULE_RUN', { scheduleName })
      }
    }
  }
  if (simulateActivity) every(60_000, runSchedules)

  return { start, stop, setMode, pauseFor, logOf }
}

import { randomUUID } from 'node:crypto'
import type {
  ArmMode,
  SecurityEventType,
  SecurityLogEntry,
  SecurityRuntime,
  SecuritySensor,
  SecurityZone,
} from '@/services/security/types'
import type { Account } from '../home/home'
import { sampleAlarmLog } from '../home/security'
import type { Hub } from '../hub'

const CHECK_INTERVAL_MS = 250
const MAX_LOG_ENTRIES = 500

interface Cause {
  by?: Account | null
  sensor?: SecuritySensor
}

/**
 * Arms zones after their exit delay, watches their sensors, and reports their state to all clients.
 */
export function createGuard({ home, emit, internalEvents, every }: Hub) {
  const logs = new Map([['house', sampleAlarmLog()]])
  /** The timestamp at which each running exit delay began, by zone id. */
  const exitDelays = new Map<string, number>()
  /** The running entry delays, each with the sensor that started it, by zone id. */
  const entryDelays = new Map<string, { since: number; delay: number; sensor: SecuritySensor }>()

  const logOf = (zone: SecurityZone): SecurityLogEntry[] => logs.get(zone.id) ?? []

  function addLogEntry(
    zone: SecurityZone,
    eventType: SecurityEventType,
    { by, sensor }: Cause = {},
  ) {
    const entry: SecurityLogEntry = {
      id: randomUUID(),
      eventType,
      triggeredByUser: by ? { fullName: by.name, username: by.username } : null,
      sensor: sensor ? { device: sensor.device } : null,
      createdAt: new Date().toISOString(),
    }
    logs.set(zone.id, [entry, ...logOf(zone)].slice(0, MAX_LOG_ENTRIES))
  }

  function updateZone(zone: SecurityZone, state: Partial<SecurityRuntime>) {
    const { mode, pendingMode, alarmActive, alarmTriggeredAt } = Object.assign(zone, state)
    zone.runtime = { mode, pendingMode, alarmActive, alarmTriggeredAt }
    emit('security:zone_updated', { zoneId: zone.id, ...zone.runtime })
  }

  function arm(zone: SecurityZone, mode: ArmMode, by: Account) {
    addLogEntry(zone, 'ARMED', { by })
    exitDelays.set(zone.id, Date.now())
    updateZone(zone, { pendingMode: mode })
  }

  /**
   * Disarms a zone. If the duress PIN was used, only the log shows it, so that an intruder notices
   * nothing.
   */
  function disarm(zone: SecurityZone, by: Account, underDuress: boolean) {
    exitDelays.delete(zone.id)
    entryDelays.delete(zone.id)
    addLogEntry(zone, underDuress ? 'DURESS_DISARM' : 'DISARMED', { by })
    if (zone.alarmActive) addLogEntry(zone, 'ALARM_CLEARED', { by })
    updateZone(zone, {
      mode: 'DISARMED',
      pendingMode: null,
      alarmActive: false,
      alarmTriggeredAt: null,
    })
  }

  function raiseAlarm(zone: SecurityZone, eventType: SecurityEventType, cause: Cause) {
    addLogEntry(zone, eventType, cause)
    if (zone.alarmActive) return
    updateZone(zone, { alarmActive: true, alarmTriggeredAt: new Date().toISOString() })
    emit('security:alarm_triggered', { zoneId: zone.id })
  }

  internalEvents.on('value', (value) => {
    if (value.currentValue !== true || !/^(state|occupancy)$/.test(value.valueKey)) return
    for (const zone of home.securityZones) {
      const sensor = zone.sensors.find(({ deviceId }) => deviceId === value.deviceId)
      if (!sensor || zone.mode === 'DISARMED' || !sensor.enabled || sensor.bypass) continue
      const { armed = true, delay = 0 } = sensor.modeConfig?.[zone.mode] ?? {}
      if (!armed || entryDelays.has(zone.id)) continue
      if (delay) entryDelays.set(zone.id, { since: Date.now(), delay, sensor })
      else raiseAlarm(zone, 'ALARM_TRIGGERED', { sensor })
    }
  })

  /**
   * Checks repeatedly whether a delay is over, instead of setting a timer for it. So if a user
   * changes the exit delay while it is running, the change takes effect at once.
   */
  every(CHECK_INTERVAL_MS, () => {
    const isOver = (since: number, seconds: number) => Date.now() - since >= seconds * 1000
    for (const zone of home.securityZones) {
      const exitStart = exitDelays.get(zone.id)
      if (exitStart && zone.pendingMode && isOver(exitStart, zone.exitDelaySeconds)) {
        exitDelays.delete(zone.id)
        updateZone(zone, { mode: zone.pendingMode, pendingMode: null })
      }
      const entry = entryDelays.get(zone.id)
      if (entry && isOver(entry.since, entry.delay)) {
        entryDelays.delete(zone.id)
        raiseAlarm(zone, 'ALARM_TRIGGERED', { sensor: entry.sensor })
      }
    }
  })

  return { arm, disarm, raiseAlarm, addLogEntry, logOf }
}

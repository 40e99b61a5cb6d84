/*
 * Works out which device values need attention, and keeps a log of events in memory. `warningOf`
 * judges one value, `statusOf` turns the verdict into an item for the client, and `statusItems`
 * gathers the items of the enabled devices afresh on each call. A repeated check compares that
 * list with the one before, and `report` logs and emits what is new. The log starts with sample
 * events and is kept newest first.
 */
import { randomUUID } from 'node:crypto'
import type { StatusItem, SystemEvent } from '@/shell/status/useSystemStatusStore'
import type { SentDevice, SentValue } from './home/home'
import type { Hub } from './hub'
import { HubError, type RequestContext } from './http'

type Level = StatusItem['notificationLevel']

const MINUTE = 60_000
/**
 * A warning that comes and goes between two checks is never logged.
 */
const CHECK_INTERVAL_MS = 2000
const MAX_EVENTS = 500

/** The list of devices that need attention, and the log of events. */
export function system({ api, home, emit, onSocket, every, after, simulateActivity }: Hub) {
  const events = sampleEvents()
  // Warnings that exist at the start count as reported, so the first check doesn't log them.
  let reportedIds = new Set<string>(statusItems().map(({ valueId }) => valueId))

  onSocket('clock:ping', (_payload, _socket, answer) => answer({ serverTime: Date.now() }))

  api.get('/devices/status-values', (call) => call.json(statusItems()))

  api.get('/events', (call) => {
    // New events are put at the front, so offset 0 is the newest. With 64 events, an offset of 60
    // and a limit of 20 return the last four, while `total` stays 64.
    const [limit, offset] = [numberOf(call, 'limit', 20), numberOf(call, 'offset', 0)]
    return call.json({ events: events.slice(offset, offset + limit), total: events.length })
  })

  every(CHECK_INTERVAL_MS, () => {
    const items = statusItems()
    for (const item of items) {
      // Only the id of the value is compared. If the message changes while the value stays in the
      // list, nothing new is logged.
      if (!reportedIds.has(item.valueId)) report(severities[item.notificationLevel], item)
    }
    // Replaces the set instead of adding to it. A value that has recovered drops out, and is
    // reported again when its warning returns.
    reportedIds = new Set(items.map(({ valueId }) => valueId))
  })

  function report(severity: string, item: StatusItem) {
    const event: SystemEvent = {
      id: randomUUID(),
      deviceId: item.deviceId,
      severity,
      message: `${item.deviceName}: ${item.notificationMessage}`,
      createdAt: new Date().toISOString(),
    }
    events.unshift(event)
    // Cuts off the oldest events at the end. `Math.min` is needed because a length above the
    // current one would add empty slots.
    events.length = Math.min(events.length, MAX_EVENTS)
    emit('system_event', event)
  }

  function statusItems(): StatusItem[] {
    return home.devices.flatMap((device) =>
      device.enabled ? device.values.flatMap((value) => statusOf(device, value)) : [],
    )
  }

  function sampleEvents(): SystemEvent[] {
    const now = Date.now()
    return Array.from({ length: 64 }, (_, index) => {
      // The messages repeat in order, so the ninth event has the same message as the first. The
      // remainder is always a valid index, which is why `!` is correct.
      const [severity, message, deviceId] = pastMessages[index % pastMessages.length]!
      // The events lie further and further back: 4, 44 and 90 minutes for the first three. They
      // are thus newest first already, as the log requires.
      const minutes = 4 + index * 37 + index ** 2 * 3
      // `deviceId` is left undefined if the home has no such device, so that no event points to a
      // missing one.
      return {
        id: `event-${index + 1}`,
        deviceId: home.devices.some(({ id }) => id === deviceId) ? deviceId : undefined,
        severity,
        message,
        createdAt: new Date(now - minutes * MINUTE).toISOString(),
      }
    })
  }

  /** Simulates warnings that disappear after some minutes. */
  function simulateWarnings() {
    // The pending reset isn't cancelled when the same warning is shown again.
    const showWarning = (id: string, ms: number) => {
      home.setValue(id, 'state', true)
      after(ms, () => home.setValue(id, 'state', false))
    }
    // Each warning has to end before the next one for the same value, or the earlier reset would
    // cut it short. The window is open for 30 minutes at first, and opens again after 50.
    after(100, () => showWarning('pump-vibration', 12 * MINUTE))
    after(200, () => showWarning('nursery-window', 30 * MINUTE))
    every(50 * MINUTE, () => showWarning('nursery-window', 10 * MINUTE))
    every(70 * MINUTE, () => showWarning('pump-vibration', 5 * MINUTE))
  }
  if (simulateActivity) simulateWarnings()
}

/**
 * The log has no level "alert", so an open door or window is logged as "info".
 */
const severities: Record<Level, string> = { error: 'error', warning: 'warning', alert: 'info' }

const pastMessages: [severity: string, message: string, deviceId?: string][] = [
  ['info', 'Front door locked', 'front-door'],
  ['info', 'Evening scene started'],
  ['warning', 'Terrace Door was left open for 20 minutes', 'terrace-door'],
  ['info', 'Daily backup finished'],
  ['info', 'Motion in the driveway', 'driveway-motion'],
  ['error', 'Washing Machine did not answer', 'washing-machine'],
  ['info', 'Heating switched to night'],
  ['warning', 'Wind of 52 km/h: the awning was drawn in', 'awning'],
]

/** Returns a list with one warning if this value needs attention, otherwise an empty list. */
function statusOf(device: SentDevice, value: SentValue): StatusItem[] {
  const status = warningOf(device, value)
  if (!status) return []
  const [notificationLevel, notificationMessage] = status
  return [
    {
      valueId: value.id,
      deviceId: device.id,
      deviceName: device.deviceName,
      valueKey: value.valueKey,
      valueName: value.name ?? value.valueKey,
      currentValue: value.currentValue,
      notificationLevel,
      notificationMessage,
      lastUpdated: value.lastUpdated,
    },
  ]
}

/**
 * Judges a value by its key and the name of its device, in any case of letters. The first match
 * wins, so the order matters: "Window vibration" is reported as vibrating, not as open. Only the
 * boolean true counts, not 1 or a text.
 */
function warningOf(device: SentDevice, value: SentValue): [Level, string] | null {
  const { valueKey: key, currentValue } = value
  if (key === 'binary_sensor_alarm__alarm' && currentValue === true) return ['error', 'Alarm']
  if (key !== 'state' || currentValue !== true) return null
  if (/smoke/i.test(device.deviceName)) return ['error', 'Smoke detected']
  if (/leak|water/i.test(device.deviceName)) return ['error', 'Water detected']
  if (/vibration/i.test(device.deviceName)) return ['warning', 'Vibrates more than usual']
  if (/door|window/i.test(device.deviceName)) return ['alert', 'Open']
  return null
}

/**
 * Returns the fallback if the parameter is missing. Texts such as "abc", "-1" and "2.5" are
 * refused, because `slice` would treat a negative number as a distance from the end.
 */
function numberOf(call: RequestContext, name: string, fallback: number): number {
  const value = Number(call.req.query(name) ?? fallback)
  if (!Number.isInteger(value) || value < 0) throw new HubError(400, `${name} must be a number`)
  return value
}

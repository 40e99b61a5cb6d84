import { readonly, ref } from 'vue'
import { createBatcher } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { useSocketStore } from '@/core/useSocketStore'
import type { Device, DeviceValue, DeviceValueChange } from './types'

/**
 * A single change is shown at once. Changes that follow within this time are collected and shown
 * together.
 */
const BATCH_MS = 250
/**
 * With more changes per second than this, a slow tablet would do nothing but render. Changes are
 * then collected for `NOISY_BATCH_MS` instead.
 */
const NOISY_PER_SECOND = 200
const NOISY_BATCH_MS = 1500
/** For this long after a user has controlled a device, its changes are shown at once. */
const PRIORITY_MS = 3_000

type Values = Map<string, unknown>
type Listener = (valueKey: string, value: unknown) => void

/** The newest changed values, by device id and value key. */
type ValueChanges = Map<string, Values>

/** Adds a newer change to `changes`. It replaces an older change of the same value. */
function addChange(changes: ValueChanges, { deviceId, valueKey, value }: DeviceValueChange) {
  const values = changes.get(deviceId)
  if (values) values.set(valueKey, value)
  else changes.set(deviceId, new Map([[valueKey, value]]))
}

const indexes = new WeakMap<DeviceValue[], Map<string, DeviceValue>>()

function indexOf(list: DeviceValue[]) {
  let index = indexes.get(list)
  if (!index) {
    index = new Map()
    for (const value of list) if (!index.has(value.valueKey)) index.set(value.valueKey, value)
    indexes.set(list, index)
  }
  return index
}

/** Writes changed values into a device's record. Keys that the device doesn't have are ignored. */
export function applyValues(device: Device | undefined, changes: Values | undefined) {
  if (!changes || !device?.deviceValues) return
  const index = indexOf(device.deviceValues)
  const lastUpdated = new Date().toISOString()
  for (const [key, currentValue] of changes) {
    const value = index.get(key)
    if (value) Object.assign(value, { currentValue, lastUpdated })
  }
}

/** Returns the values that differ between a device's record and what the hub has just sent. */
export function changedValues(device: Device, sent: Device): DeviceValueChange[] {
  if (!device.deviceValues) return []
  const storedValues = indexOf(device.deviceValues)
  return (sent.deviceValues ?? [])
    .filter(({ valueKey, currentValue }) => {
      const value = storedValues.get(valueKey)
      return value && JSON.stringify(value.currentValue) !== JSON.stringify(currentValue)
    })
    .map(({ valueKey, currentValue: value }) => ({ deviceId: device.id, valueKey, value }))
}

/**
 * Receives the changed values of all devices. They are collected for a moment and then passed on
 * together: first to `updateRecords`, which updates the records, then to the listeners of each
 * device. This way, many changes at the same time cause only one render.
 */
export function useValueFeed(updateRecords: (changes: ValueChanges) => void) {
  const listenersByDevice = new Map<string, Set<Listener>>()
  /**
   * True while the home reports more changes than the screen can follow. The app then stops its
   * animations.
   */
  const isNoisy = ref(false)
  let pendingChanges: ValueChanges = new Map()
  /** For each running request of `withReportedValues`, the changes that arrived since its start. */
  const changesDuringRequests = new Set<ValueChanges>()
  let lastFlush = -Infinity
  let prioritized = { deviceId: '', until: 0 }

  const batcher = createBatcher<DeviceValueChange>(
    () => (isNoisy.value ? NOISY_BATCH_MS : BATCH_MS),
    (changes) => {
      const now = performance.now()
      const seconds = Math.max(BATCH_MS, now - lastFlush) / 1000
      isNoisy.value = changes.length / seconds > NOISY_PER_SECOND
      lastFlush = now
      const newestValues = pendingChanges
      pendingChanges = new Map()
      updateRecords(newestValues)
      for (const { deviceId, valueKey, value } of changes) {
        listenersByDevice.get(deviceId)?.forEach((listener) => listener(valueKey, value))
      }
    },
  )

  function receive(change: DeviceValueChange | null) {
    if (!change?.deviceId || !change.valueKey) return
    addChange(pendingChanges, change)
    for (const changes of changesDuringRequests) addChange(changes, change)
    batcher.add(change)
    if (change.deviceId === prioritized.deviceId && performance.now() < prioritized.until)
      batcher.flush()
  }
  /** Shows values at once, as if the hub had reported them. The hub's next report replaces them. */
  function assume(changes: DeviceValueChange[]) {
    changes.forEach(receive)
    batcher.flush()
  }
  onHubEvent('value_changed', receive)
  onHubEvent('device_value_changed', receive)

  onHubConnect(() => listenersByDevice.forEach((_, id) => useSocketStore().subscribe('device', id)))
  onSessionEnd(() => {
    pendingChanges.clear()
    batcher.flush()
  })

  /**
   * Subscribes to a device and calls `listener` for each changed value. Returns a function that
   * ends the subscription.
   */
  function followDevice(deviceId: string, listener: Listener): () => void {
    const listeners = listenersByDevice.get(deviceId) ?? new Set()
    if (!listeners.size) {
      listenersByDevice.set(deviceId, listeners)
      useSocketStore().subscribe('device', deviceId)
    }
    listeners.add(listener)
    return () => {
      if (!listeners.delete(listener) || listeners.size) return
      listenersByDevice.delete(deviceId)
      useSocketStore().unsubscribe('device', deviceId)
    }
  }

  /**
   * Awaits a response that contains devices, and writes into it the values that these devices have
   * reported since the request was sent. Otherwise a late response could replace them by older
   * ones. `devicesIn` returns the devices of the response.
   */
  async function withReportedValues<T>(request: Promise<T>, devicesIn: (response: T) => Device[]) {
    // Write the earlier changes now. Otherwise they could replace newer values of the response.
    batcher.flush()
    const changes: ValueChanges = new Map()
    changesDuringRequests.add(changes)
    const response = await request.finally(() => changesDuringRequests.delete(changes))
    for (const device of devicesIn(response)) applyValues(device, changes.get(device.id))
    return response
  }

  /** Returns changes of a device that have arrived but are not in its record yet. */
  const pendingValuesOf = (deviceId: string): Values | undefined => pendingChanges.get(deviceId)

  /** Call this when a user controls a device, so that its next changes are shown at once. */
  const prioritizeDevice = (deviceId: string) => {
    prioritized = { deviceId, until: performance.now() + PRIORITY_MS }
  }

  return {
    receive,
    assume,
    followDevice,
    withReportedValues,
    isFollowed: (deviceId: string) => listenersByDevice.has(deviceId),
    pendingValuesOf,
    prioritizeDevice,
    isNoisy: readonly(isNoisy),
  }
}

export type ValueFeed = ReturnType<typeof useValueFeed>

import { readonly, ref } from 'vue'
import { inSteps } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { useSocketStore } from '@/core/useSocketStore'
import type { Device, DeviceValue, DeviceValueChange } from './types'

/** A single change shows at once; what follows it closely is drawn together. */
const STEP_MS = 250
/** So many changes a second keep a slow tablet busy with drawing: then it pauses for longer. */
const NOISY = 200
const NOISY_STEP_MS = 1500
/** So long a device that somebody has just touched doesn't wait its turn. */
const ANSWER_MS = 3_000

type Values = Map<string, unknown>
type Listener = (valueKey: string, value: unknown) => void

/** The newest value of every device and key that changed. */
export type ValueChanges = Map<string, Values>

function valuesOf(changes: ValueChanges, deviceId: string): Values {
  const known = changes.get(deviceId)
  if (known) return known
  const values: Values = new Map()
  changes.set(deviceId, values)
  return values
}

/** Puts newer changes over those that are there. */
export function mergeChanges(changes: ValueChanges, newer: ValueChanges) {
  for (const [deviceId, values] of newer) {
    const merged = valuesOf(changes, deviceId)
    for (const [key, value] of values) merged.set(key, value)
  }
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

/** Brings a device's record up to date. Values that it doesn't have are passed over. */
export function takeValues(device: Device | undefined, changes: Values | undefined) {
  if (!changes || !device?.deviceValues) return
  const index = indexOf(device.deviceValues)
  const lastUpdated = new Date().toISOString()
  for (const [key, currentValue] of changes) {
    const value = index.get(key)
    if (value) Object.assign(value, { currentValue, lastUpdated })
  }
}

/** What the hub says of a device and its record here doesn't. */
export function unheardOf(device: Device, sent: Device): DeviceValueChange[] {
  if (!device.deviceValues) return []
  const known = indexOf(device.deviceValues)
  return (sent.deviceValues ?? [])
    .filter(({ valueKey, currentValue }) => {
      const value = known.get(valueKey)
      return value && JSON.stringify(value.currentValue) !== JSON.stringify(currentValue)
    })
    .map(({ valueKey, currentValue: value }) => ({ deviceId: device.id, valueKey, value }))
}

/**
 * Where changed values arrive, for the whole client: first for the records in the `store`, then for
 * the views of their device. A burst costs one pass and one redraw.
 */
export function useValueFeed(store: (changes: ValueChanges) => void) {
  const views = new Map<string, Set<Listener>>()
  /** The home reports more than anybody can follow. */
  const isNoisy = ref(false)
  let waiting: ValueChanges = new Map()
  let lastStep = -Infinity
  let awaited = { deviceId: '', until: 0 }

  const steps = inSteps<DeviceValueChange>(
    () => (isNoisy.value ? NOISY_STEP_MS : STEP_MS),
    (changes) => {
      const now = performance.now()
      const seconds = Math.max(STEP_MS, now - lastStep) / 1000
      isNoisy.value = changes.length / seconds > NOISY
      lastStep = now
      const newest = waiting
      waiting = new Map()
      store(newest)
      for (const { deviceId, valueKey, value } of changes) {
        views.get(deviceId)?.forEach((listener) => listener(valueKey, value))
      }
    },
  )

  function hear(change: DeviceValueChange | null) {
    if (!change?.deviceId || !change.valueKey) return
    valuesOf(waiting, change.deviceId).set(change.valueKey, change.value)
    steps.add(change)
    if (change.deviceId === awaited.deviceId && performance.now() < awaited.until) steps.flush()
  }
  /** Shows at once what the hub answered as if it were reported, until the next report replaces it. */
  function assume(changes: DeviceValueChange[]) {
    changes.forEach(hear)
    steps.flush()
  }
  onHubEvent('value_changed', hear)
  onHubEvent('device_value_changed', hear)

  onHubConnect(() => views.forEach((_, id) => useSocketStore().subscribe('device', id)))
  onSessionEnd(() => {
    waiting.clear()
    steps.flush()
  })

  /** Hears each change of one device and is in its room until the returned function runs. */
  function followDevice(deviceId: string, listener: Listener): () => void {
    const listeners = views.get(deviceId) ?? new Set()
    if (!listeners.size) {
      views.set(deviceId, listeners)
      useSocketStore().subscribe('device', deviceId)
    }
    listeners.add(listener)
    return () => {
      if (!listeners.delete(listener) || listeners.size) return
      views.delete(deviceId)
      useSocketStore().unsubscribe('device', deviceId)
    }
  }

  /** What was heard of a device and waits for the next step: newer than its record. */
  const heardOf = (deviceId: string): Values | undefined => waiting.get(deviceId)

  /** A person has just asked this device for something and looks for its answer. */
  const awaitAnswer = (deviceId: string) => {
    awaited = { deviceId, until: performance.now() + ANSWER_MS }
  }

  return { hear, assume, followDevice, heardOf, awaitAnswer, isNoisy: readonly(isNoisy) }
}

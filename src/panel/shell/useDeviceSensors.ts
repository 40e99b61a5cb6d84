/*
 * Turns readings from the native sensor plugin into read-only refs. `startSensors` asks which
 * sensors exist, then starts them one after another, and each reading goes through `setValue` to
 * its ref. Every listener leaves a stop function in a shared list, which `stopSensors` empties, at
 * the latest when the scope is disposed.
 */
import { onScopeDispose, readonly, ref } from 'vue'
import { nativePlugin, type SensorKind } from '@/core/shells'

const NEAR_DISTANCE = 5

const KINDS: SensorKind[] = ['AMBIENT_LIGHT', 'PROXIMITY', 'TEMPERATURE', 'RELATIVE_HUMIDITY']

/**
 * Reads the tablet's sensors. They are only available in the native app. Each value is undefined
 * until its first reading.
 */
export function useDeviceSensors() {
  const ambientLight = ref<number>()
  const proximity = ref<boolean>()
  const temperature = ref<number>()
  const humidity = ref<number>()
  const available = ref<SensorKind[]>([])
  const running = ref(false)

  const setValue: Record<SensorKind, (value: number) => void> = {
    AMBIENT_LIGHT: (value) => (ambientLight.value = value),
    // The limit itself doesn't count as near: 4.9 gives true, 5 gives false.
    PROXIMITY: (value) => (proximity.value = value < NEAR_DISTANCE),
    // Keeps one decimal: 21.46 becomes 214.6, is rounded to 215 and ends as 21.5.
    TEMPERATURE: (value) => (temperature.value = Math.round(value * 10) / 10),
    RELATIVE_HUMIDITY: (value) => (humidity.value = Math.round(value)),
  }

  let stopFunctions: (() => Promise<unknown>)[] = []
  let isUnmounted = false

  async function startSensors() {
    const sensors = nativePlugin('Sensors')
    if (!sensors || running.value) return
    // Set before the first `await`, so that a second call during the start returns early instead
    // of adding every listener twice.
    running.value = true
    try {
      const deviceSensors = (await sensors.getAvailableSensors()).sensors
      available.value = KINDS.filter((kind) => deviceSensors.includes(kind))
      console.log('[DeviceSensors] Available:', available.value)
    } catch (error) {
      console.warn('[DeviceSensors] Plugin not available:', error)
      running.value = false
      return
    }
    for (const type of available.value) {
      if (isUnmounted) break
      try {
        await sensors.init({ type, delay: 'NORMAL' })
        const listener = await sensors.addListener(type, ({ values: [value] }) => {
          if (value !== undefined) setValue[type](value)
        })
        // Stored before `start`, so that the listener is removed later even if starting this
        // sensor fails.
        stopFunctions.push(() => listener.remove().then(() => sensors.stop({ type })))
        await sensors.start({ type })
      } catch (error) {
        console.warn(`[DeviceSensors] Failed to start ${type}:`, error)
      }
    }
    // The component was unmounted while the sensors were starting.
    if (isUnmounted) await stopSensors()
  }

  async function stopSensors() {
    // Take the list and empty it before waiting, so that an overlapping call can't run the same
    // stop functions again.
    const pendingStops = stopFunctions
    stopFunctions = []
    running.value = false
    await Promise.allSettled(pendingStops.map((stop) => stop()))
  }

  onScopeDispose(() => {
    isUnmounted = true
    void stopSensors()
  })

  return {
    ambientLight: readonly(ambientLight),
    proximity: readonly(proximity),
    temperature: readonly(temperature),
    humidity: readonly(humidity),
    available: readonly(available),
    running: readonly(running),
    startSensors,
    stopSensors,
  }
}

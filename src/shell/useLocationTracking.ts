/*
 * Keeps the hub informed of where this phone is. A geolocation watch writes the newest position to
 * `lastPosition`, and an interval posts it every minute. A find request reads a fresh position,
 * posts it and plays the sound. `startTracking` sets up the watch, the interval and the event
 * listener, and `stopTracking` takes them down, also when the session ends or the scope is
 * disposed. Both use `startAttempts`, so that a start that was overtaken while it waited can tell
 * and give up.
 */
import { onScopeDispose, ref } from 'vue'
import { hasSlept, latestWins } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { isNativeApp } from '@/core/shells'
import { readStored } from '@/core/storage'
import { apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { playFindBeep } from './findBeep'

/**
 * Only a type, which is gone at runtime. The plugin itself is loaded when tracking starts.
 */
type Geolocation = (typeof import('@capacitor/geolocation'))['Geolocation']

interface Position {
  latitude: number
  longitude: number
  accuracy: number
}

const POST_INTERVAL_MS = 60_000

/**
 * Regularly sends this phone's position to the hub, and plays a sound when another user looks for
 * the phone. Only runs in the phone app, while a user is signed in.
 */
export function useLocationTracking() {
  const tracking = ref(false)
  const lastPosition = ref<Position | null>(null)
  const error = ref<string | null>(null)

  const startAttempts = latestWins()
  let geolocation: Geolocation | null = null
  let watchId: string | null = null
  let postTimer: ReturnType<typeof setInterval> | undefined
  let stopListening: (() => void) | undefined

  async function startTracking() {
    const deviceId = readStored('yavo_device_fp')
    // `tracking` becomes true only after several awaits, so two quick calls can both get past this
    // check. `isLatest` then sorts out the older one.
    if (!isNativeApp() || !deviceId || tracking.value || !useAuthStore().isAuthenticated) return
    const isLatest = startAttempts()
    try {
      geolocation = (await import('@capacitor/geolocation')).Geolocation
      const { location } = await geolocation.requestPermissions()
      if (location === 'denied') {
        error.value = 'Location permission denied'
        return
      }
      const id = await geolocation.watchPosition(
        { enableHighAccuracy: true, timeout: 30_000, maximumAge: 60_000 },
        (position, problem) => {
          if (problem) error.value = (problem as Error).message || 'Location error'
          else if (position) lastPosition.value = positionOf(position)
        },
      )
      // A stop during the awaits above couldn't clear this watch, because its id wasn't in
      // `watchId` yet. It must be cleared here, or it would run on after sign-out.
      if (!isLatest()) return void geolocation.clearWatch({ id })
      watchId = id
      tracking.value = true
      let lastPostAt = Date.now()
      postTimer = setInterval(() => {
        // After the phone was asleep, the last position may be outdated. Forget it, so that a new
        // one is determined.
        if (hasSlept(lastPostAt)) lastPosition.value = null
        // Set on every tick, even if nothing can be sent, so that the gap measured is the one
        // between two ticks.
        lastPostAt = Date.now()
        void (lastPosition.value ? postPosition(deviceId) : postFreshPosition(deviceId))
      }, POST_INTERVAL_MS)
      stopListening = onHubEvent<{ deviceId?: string }>('device:find-request', (request) => {
        if (request?.deviceId === deviceId) void answerFindRequest(deviceId)
      })
      // Must come after `tracking` is set, because `readPosition` discards its result while
      // tracking is off. Posting right afterwards spares the hub a wait of one minute.
      await readPosition()
      if (isLatest()) void postPosition(deviceId)
    } catch (problem) {
      // An overtaken start must not show its error over the state of a newer one.
      if (!isLatest()) return
      error.value = (problem as Error)?.message || 'Failed to start location tracking'
      console.error('[LocationTracking] Error:', problem)
    }
  }

  async function stopTracking() {
    // Comes first, so that a start still waiting for the permission or the plugin gives up when it
    // continues.
    startAttempts.drop()
    clearInterval(postTimer)
    stopListening?.()
    tracking.value = false
    lastPosition.value = null
    const id = watchId
    // Cleared before the await, so that a second call meanwhile finds no id and doesn't clear the
    // same watch again.
    watchId = null
    if (id !== null) await geolocation?.clearWatch({ id })
  }

  async function readPosition() {
    const position = await geolocation?.getCurrentPosition({ enableHighAccuracy: true })
    // The reading can arrive after tracking has stopped. Storing it then would bring back a
    // position that `stopTracking` has just removed.
    if (position && tracking.value) lastPosition.value = positionOf(position)
  }

  async function postPosition(deviceId: string) {
    if (!lastPosition.value) return
    try {
      await apiSend('POST', '/presence/location', { deviceId, ...lastPosition.value })
    } catch (problem) {
      console.warn('[LocationTracking] Failed to post location:', problem)
    }
  }

  async function postFreshPosition(deviceId: string) {
    try {
      await readPosition()
    } catch (problem) {
      console.warn('[LocationTracking] No position:', problem)
    }
    // Runs even if the reading failed, since the watch may have delivered a position in the
    // meantime. If not, `postPosition` sends nothing.
    await postPosition(deviceId)
  }

  async function answerFindRequest(deviceId: string) {
    try {
      await readPosition()
      // `postPosition` handles its own errors, so the sound is played even if the hub can't be
      // told.
      await postPosition(deviceId)
    } catch (problem) {
      console.error('[LocationTracking] Error handling find-device:', problem)
      return
    }
    await playFindBeep()
  }

  onSessionEnd(() => void stopTracking())
  onScopeDispose(() => void stopTracking())

  return { tracking, lastPosition, error, startTracking, stopTracking }
}

/**
 * Copies just these three fields, because `coords` can hold more, such as altitude and speed, and
 * the result is spread into the request.
 */
const positionOf = ({ coords }: { coords: Position }): Position => ({
  latitude: coords.latitude,
  longitude: coords.longitude,
  accuracy: coords.accuracy,
})

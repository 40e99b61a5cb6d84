import { onScopeDispose, ref } from 'vue'
import { hasSlept, latestWins } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { isNativeApp } from '@/core/shells'
import { readStored } from '@/core/storage'
import { apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { playFindBeep } from './findBeep'

type Geolocation = (typeof import('@capacitor/geolocation'))['Geolocation']

interface Place {
  latitude: number
  longitude: number
  accuracy: number
}

const POST_EVERY = 60_000

/**
 * Regularly sends this phone's position to the hub, and plays a sound when another user looks for
 * the phone. Only runs in the phone app, while a user is signed in.
 */
export function useLocationTracking() {
  const tracking = ref(false)
  const lastPosition = ref<Place | null>(null)
  const error = ref<string | null>(null)

  const starts = latestWins()
  let geolocation: Geolocation | null = null
  let watchId: string | null = null
  let posting: ReturnType<typeof setInterval> | undefined
  let stopListening: (() => void) | undefined

  async function startTracking() {
    const deviceId = readStored('yavo_device_fp')
    if (!isNativeApp() || !deviceId || tracking.value || !useAuthStore().isAuthenticated) return
    const isWanted = starts()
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
          else if (position) lastPosition.value = placeOf(position)
        },
      )
      if (!isWanted()) return void geolocation.clearWatch({ id })
      watchId = id
      tracking.value = true
      let posted = Date.now()
      posting = setInterval(() => {
        // If the phone was asleep, the last position may be wrong by now.
        if (hasSlept(posted)) lastPosition.value = null
        posted = Date.now()
        void (lastPosition.value ? postPosition(deviceId) : postAnew(deviceId))
      }, POST_EVERY)
      stopListening = onHubEvent<{ deviceId?: string }>('device:find-request', (request) => {
        if (request?.deviceId === deviceId) void answerFindRequest(deviceId)
      })
      await readPosition()
      if (isWanted()) void postPosition(deviceId)
    } catch (problem) {
      if (!isWanted()) return
      error.value = (problem as Error)?.message || 'Failed to start location tracking'
      console.error('[LocationTracking] Error:', problem)
    }
  }

  async function stopTracking() {
    starts.drop()
    clearInterval(posting)
    stopListening?.()
    tracking.value = false
    lastPosition.value = null
    const id = watchId
    watchId = null
    if (id !== null) await geolocation?.clearWatch({ id })
  }

  async function readPosition() {
    const position = await geolocation?.getCurrentPosition({ enableHighAccuracy: true })
    if (position && tracking.value) lastPosition.value = placeOf(position)
  }

  async function postPosition(deviceId: string) {
    if (!lastPosition.value) return
    try {
      await apiSend('POST', '/presence/location', { deviceId, ...lastPosition.value })
    } catch (problem) {
      console.warn('[LocationTracking] Failed to post location:', problem)
    }
  }

  async function postAnew(deviceId: string) {
    try {
      await readPosition()
    } catch (problem) {
      console.warn('[LocationTracking] No position:', problem)
    }
    await postPosition(deviceId)
  }

  async function answerFindRequest(deviceId: string) {
    try {
      await readPosition()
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

const placeOf = ({ coords }: { coords: Place }): Place => ({
  latitude: coords.latitude,
  longitude: coords.longitude,
  accuracy: coords.accuracy,
})

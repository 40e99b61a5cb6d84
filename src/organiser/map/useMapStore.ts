import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { createOnce } from '@/core/createOnce'
import { onHubEvent } from '@/core/hubEvents'
import { hubList, isRecord, withDefaults } from '@/core/hubList'
import { liveList } from '@/core/liveList'
import { heldIn } from '@/core/ownChanges'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'
import type {
  LocationUpdate,
  NewZone,
  PresenceEvent,
  PresenceZone,
  TrackedDevice,
  UserLocation,
  ZoneChange,
} from './types'

const locationDefaults = {
  username: '',
  fullName: '',
  latitude: NaN,
  longitude: NaN,
  devices: [],
} satisfies Partial<UserLocation>

const zoneDefaults: NewZone = {
  name: '',
  latitude: NaN,
  longitude: NaN,
  radiusMeters: 0,
  isGlobal: false,
}

async function readLocations(): Promise<UserLocation[]> {
  const users = hubList<UserLocation>(
    await apiJson('/presence/locations'),
    'userId',
    locationDefaults,
  )
  return users.map((user) => ({ ...user, devices: hubList<TrackedDevice>(user.devices, 'id') }))
}

const readZones = async () =>
  hubList<PresenceZone>(await apiJson('/presence/zones'), 'id', zoneDefaults)

/**
 * The positions of the household's people, and the presence zones. No function here throws: after a
 * failure `error` has the message.
 */
export const useMapStore = defineStore('map', () => {
  const users = liveList<UserLocation>({ read: readLocations, key: 'userId' })
  const zones = liveList<PresenceZone>({ read: readZones, isUntold: true })
  const presenceHistory = shallowRef<PresenceEvent[]>([])
  /** The person to whom `presenceHistory` belongs. */
  const historyUserId = ref<string | null>(null)
  const refusal = ref('')
  /** The last request's error message, or an empty text. */
  const error = computed(() => refusal.value || users.error.value || zones.error.value || '')

  const historyReads = latestWins()

  /** Awaits a request. Returns null if it failed, or if the user has signed out meanwhile. */
  async function ask<T>(what: string, request: () => Promise<T>): Promise<T | null> {
    const isSame = sameSession()
    try {
      const answer = await request()
      return isSame() ? answer : null
    } catch (reason) {
      if (isSame()) refusal.value = (reason as Error).message || `Error ${what}`
      console.error(`[MapStore] Error ${what}:`, reason)
      return null
    }
  }

  async function fetchPresenceHistory(userId: string, limit = 50): Promise<boolean> {
    const isLatest = historyReads()
    const list = await ask('fetching presence history', async () =>
      hubList<PresenceEvent>(
        await apiJson(withQuery('/presence/history', { userId, limit })),
        'id',
        { eventType: '', timestamp: '' },
      ),
    )
    if (list && isLatest()) {
      presenceHistory.value = list
      historyUserId.value = userId
    }
    return list !== null
  }

  async function loadAll(): Promise<void> {
    refusal.value = ''
    await Promise.all([users.load(), zones.load()])
  }

  async function sendZone(method: 'POST' | 'PUT', path: string, zone: object) {
    const answer = await apiSend<PresenceZone>(method, path, zone)
    if (!isRecord(answer)) throw new Error('Unexpected response from the hub')
    return withDefaults(answer, zoneDefaults)
  }

  const create = createOnce<NewZone, PresenceZone>({
    before: () => zones.list.value,
    read: readZones,
    create: (zone) => sendZone('POST', '/presence/zones', zone),
  })
  const createZone = (zone: NewZone): Promise<PresenceZone | null> =>
    ask('creating zone', () => zones.send(create(zone), zones.add))

  const updateZone = (id: string, fields: ZoneChange): Promise<PresenceZone | null> =>
    ask('updating zone', () =>
      zones.send(sendZone('PUT', apiPath`/presence/zones/${id}`, fields), (updated) =>
        zones.update(id, () => updated),
      ),
    )

  async function deleteZone(id: string): Promise<boolean> {
    const isDone = await ask('deleting zone', async () => {
      await zones.send(apiSend('DELETE', apiPath`/presence/zones/${id}`), () => zones.remove(id))
      return true
    })
    return isDone ?? false
  }

  async function findDevice(deviceId: string): Promise<boolean> {
    const isSent = await ask('sending find-device', async () => {
      await apiSend('POST', '/presence/find-device', { deviceId })
      return true
    })
    return isSent ?? false
  }

  function follow(update: LocationUpdate) {
    const { userId, deviceId, latitude, longitude, accuracy, timestamp } = update
    const place = { latitude, longitude }
    const seen = { ...place, locationAccuracy: accuracy, lastLocationUpdate: timestamp }
    users.update(userId, (user) => ({
      ...user,
      ...place,
      accuracy,
      lastUpdate: timestamp,
      devices: user.devices.map((device) =>
        device.id === deviceId ? { ...device, ...seen } : device,
      ),
    }))
  }

  let listening: (() => void)[] = []
  function stopListening() {
    listening.forEach((stop) => stop())
    listening = []
  }
  /** Listens for positions only while the map is open, because they change all day. */
  function setupSocketListeners() {
    stopListening()
    listening = [
      onHubEvent('location:update', follow),
      onHubEvent('presence:zone-event', () => void users.reread()),
    ]
  }
  function teardownSocketListeners() {
    stopListening()
    users.rest()
    zones.rest()
  }

  onSessionEnd(() => {
    historyReads.drop()
    presenceHistory.value = []
    historyUserId.value = null
    refusal.value = ''
  })

  return {
    userLocations: users.list,
    zones: zones.list,
    presenceHistory,
    historyUserId,
    loading: computed(() => users.loading.value || zones.loading.value),
    error,
    fetchUserLocations: () => users.load(),
    fetchZones: () => zones.load(),
    fetchPresenceHistory,
    loadAll,
    /** Requests a zone's current state, for merging it right before a save. */
    readZone: (id: string) => heldIn(readZones, id),
    createZone,
    updateZone,
    deleteZone,
    findDevice,
    setupSocketListeners,
    teardownSocketListeners,
  }
})

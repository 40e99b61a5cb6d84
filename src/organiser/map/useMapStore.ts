import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList, isRecord, withDefaults } from '@/core/hubList'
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

const readZones = async () =>
  hubList<PresenceZone>(await apiJson('/presence/zones'), 'id', zoneDefaults)

/** Where the people of the household are, and the zones that the hub watches. It never throws: `error` tells. */
export const useMapStore = defineStore('map', () => {
  const userLocations = shallowRef<UserLocation[]>([])
  const zones = shallowRef<PresenceZone[]>([])
  const presenceHistory = shallowRef<PresenceEvent[]>([])
  /** Whose history it is. */
  const historyUserId = ref<string | null>(null)
  const loading = ref(false)
  /** Why the last request failed. */
  const error = ref('')

  const locationReads = latestWins()
  const zoneReads = latestWins()
  const historyReads = latestWins()
  const loads = latestWins()

  /** Null when it failed, or when its answer is another person's business by now. */
  async function ask<T>(what: string, request: () => Promise<T>): Promise<T | null> {
    const isSame = sameSession()
    try {
      const answer = await request()
      return isSame() ? answer : null
    } catch (reason) {
      if (isSame()) error.value = (reason as Error).message || `Error ${what}`
      console.error(`[MapStore] Error ${what}:`, reason)
      return null
    }
  }

  async function fetchUserLocations(): Promise<void> {
    const isLatest = locationReads()
    const list = await ask('fetching user locations', async () =>
      hubList<UserLocation>(await apiJson('/presence/locations'), 'userId', locationDefaults),
    )
    if (!list || !isLatest()) return
    userLocations.value = list.map((user) => ({
      ...user,
      devices: hubList<TrackedDevice>(user.devices, 'id'),
    }))
  }

  async function fetchZones(): Promise<void> {
    const isLatest = zoneReads()
    const list = await ask('fetching zones', readZones)
    if (list && isLatest()) zones.value = list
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
    const isLatest = loads()
    loading.value = true
    error.value = ''
    await Promise.all([fetchUserLocations(), fetchZones()])
    if (isLatest()) loading.value = false
  }

  async function sendZone(
    what: string,
    path: string,
    method: 'POST' | 'PUT',
    body: object,
  ): Promise<PresenceZone | null> {
    return ask(what, async () => {
      const answer = await apiSend<PresenceZone>(method, path, body)
      if (!isRecord(answer)) throw new Error('The hub did not answer with a zone')
      // A list that was asked for before this change doesn't know of it.
      zoneReads.drop()
      return withDefaults(answer, zoneDefaults)
    })
  }

  async function createZone(zone: NewZone): Promise<PresenceZone | null> {
    const created = await sendZone('creating zone', '/presence/zones', 'POST', zone)
    if (created) zones.value = [...zones.value, created]
    return created
  }

  async function updateZone(id: string, fields: ZoneChange): Promise<PresenceZone | null> {
    const path = apiPath`/presence/zones/${id}`
    const updated = await sendZone('updating zone', path, 'PUT', fields)
    if (updated) zones.value = zones.value.map((zone) => (zone.id === id ? updated : zone))
    return updated
  }

  async function deleteZone(id: string): Promise<boolean> {
    const isDone = await ask('deleting zone', async () => {
      await apiSend('DELETE', apiPath`/presence/zones/${id}`)
      return true
    })
    if (!isDone) return false
    zoneReads.drop()
    zones.value = zones.value.filter((zone) => zone.id !== id)
    return true
  }

  async function findDevice(deviceId: string): Promise<boolean> {
    const isSent = await ask('sending find-device', async () => {
      await apiSend('POST', '/presence/find-device', { deviceId })
      return true
    })
    return isSent ?? false
  }

  function follow({ userId, deviceId, timestamp, ...place }: LocationUpdate) {
    const { latitude, longitude, accuracy } = place
    userLocations.value = userLocations.value.map((user) =>
      user.userId === userId
        ? {
            ...user,
            latitude,
            longitude,
            accuracy,
            lastUpdate: timestamp,
            devices: user.devices.map((device) =>
              device.id === deviceId
                ? {
                    ...device,
                    latitude,
                    longitude,
                    locationAccuracy: accuracy,
                    lastLocationUpdate: timestamp,
                  }
                : device,
            ),
          }
        : user,
    )
  }

  let listening: (() => void)[] = []
  /** People move all day: only an open map follows them. */
  function setupSocketListeners() {
    teardownSocketListeners()
    listening = [
      onHubEvent('location:update', follow),
      onHubEvent('presence:zone-event', () => void fetchUserLocations()),
      onHubConnect(() => void loadAll()),
    ]
  }
  function teardownSocketListeners() {
    listening.forEach((stop) => stop())
    listening = []
  }

  onSessionEnd(() => {
    for (const reads of [locationReads, zoneReads, historyReads, loads]) reads.drop()
    userLocations.value = []
    zones.value = []
    presenceHistory.value = []
    historyUserId.value = null
    loading.value = false
    error.value = ''
  })

  return {
    userLocations,
    zones,
    presenceHistory,
    historyUserId,
    loading,
    error,
    fetchUserLocations,
    fetchZones,
    fetchPresenceHistory,
    loadAll,
    /** A zone as the hub holds it right before a save. */
    readZone: (id: string) => heldIn(readZones, id),
    createZone,
    updateZone,
    deleteZone,
    findDevice,
    setupSocketListeners,
    teardownSocketListeners,
  }
})

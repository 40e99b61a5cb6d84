/*
 * Holds the people's positions, the presence zones and the presence history of one person, and
 * sends changes of zones to the hub. Positions and zones are kept in two `liveList` objects, which
 * `loadAll` fills together; the history is a separate ref. History reads, zone changes and
 * find-device requests go through `tryRequest`, which turns a failure into null and a message.
 * Events from the hub change the positions only between `setupSocketListeners` and
 * `teardownSocketListeners`.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { createOnce } from '@/core/createOnce'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords, isRecord, fillDefaults } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { readFromList } from '@/core/mergeOwnChanges'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiDelete, apiJson, apiSend, nullIfNoRecord } from '@/core/transport'
import type {
  LocationUpdate,
  NewZone,
  PresenceEvent,
  PresenceZone,
  TrackedDevice,
  UserLocation,
  ZoneChange,
} from './types'

/**
 * NaN marks an unknown position, because 0 would be a real place on the map. The empty `devices`
 * list lets `applyLocation` map over it without a check.
 */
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

/**
 * The devices are records inside records, so they are parsed in a second pass with their own key.
 */
async function readLocations(): Promise<UserLocation[]> {
  const users = parseRecords<UserLocation>(
    await apiJson('/presence/locations'),
    'userId',
    locationDefaults,
  )
  return users.map((user) => ({
    ...user,
    devices: parseRecords<TrackedDevice>(user.devices, 'id'),
  }))
}

const readZones = async () =>
  parseRecords<PresenceZone>(await apiJson('/presence/zones'), 'id', zoneDefaults)

/**
 * The positions of the household's people, and the presence zones. No function here throws: after a
 * failure `error` has the message.
 */
export const useMapStore = defineStore('map', () => {
  const users = liveList<UserLocation>({ read: readLocations, key: 'userId' })
  // No event handler here updates the zones: `presence:zone-event` reads only the people again.
  const zones = liveList<PresenceZone>({ read: readZones, hasNoEvents: true })
  const presenceHistory = shallowRef<PresenceEvent[]>([])
  /** The person to whom `presenceHistory` belongs. */
  const historyUserId = ref<string | null>(null)
  const requestError = ref('')
  /** The error message of the last failed request. It is cleared by `loadAll`. */
  const error = computed(() => requestError.value || users.error.value || zones.error.value || '')

  const historyReads = latestWins()

  /** Awaits a request. Returns null if it failed, or if the user has signed out meanwhile. */
  async function tryRequest<T>(action: string, request: () => Promise<T>): Promise<T | null> {
    // Taken before the request starts, so that a response or error that arrives after signing out
    // is not shown to the next user.
    const isSame = sameSession()
    try {
      const answer = await request()
      return isSame() ? answer : null
    } catch (reason) {
      if (isSame()) requestError.value = (reason as Error).message || `Error ${action}`
      console.error(`[MapStore] Error ${action}:`, reason)
      return null
    }
  }

  async function fetchPresenceHistory(userId: string, limit = 50): Promise<boolean> {
    // Each call makes the earlier ones outdated, so this must come before the request.
    const isLatest = historyReads()
    const list = await tryRequest('fetching presence history', async () =>
      parseRecords<PresenceEvent>(
        await apiJson(withQuery('/presence/history', { userId, limit })),
        'id',
        { eventType: '', timestamp: '' },
      ),
    )
    // An empty history is still a truthy array, so it replaces the previous person's entries. The
    // list and its owner change together.
    if (list && isLatest()) {
      presenceHistory.value = list
      historyUserId.value = userId
    }
    // True also for a response that came too late to be shown; false means that the request failed
    // or the session ended.
    return list !== null
  }

  async function loadAll(): Promise<void> {
    requestError.value = ''
    await Promise.all([users.load(), zones.load()])
  }

  /** Saves a zone and returns it, or null if the hub responds only "OK". */
  async function sendZone(
    method: 'POST' | 'PUT',
    path: string,
    zone: object,
  ): Promise<PresenceZone | null> {
    // A bare "OK" becomes null and counts as success, while any other answer that isn't a record
    // is treated as a failure.
    const answer = nullIfNoRecord(await apiSend(method, path, zone))
    if (answer === null) return null
    if (!isRecord(answer)) throw new Error('Unexpected response from the hub')
    return fillDefaults(answer as unknown as PresenceZone, zoneDefaults)
  }

  // If a response was lost after the hub had saved the zone, a repeated call finds that zone
  // instead of creating a second one.
  const createZoneOnce = createOnce<NewZone, PresenceZone, PresenceZone | null>({
    existing: () => zones.list.value,
    read: readZones,
    create: (zone) => sendZone('POST', '/presence/zones', zone),
  })
  const createZone = (zone: NewZone): Promise<PresenceZone | null> =>
    tryRequest('creating zone', async () => {
      // If the hub sends no record, the caller gets its own values with an empty id. Null would
      // mean that saving failed.
      const created = await zones.send(createZoneOnce(zone), zones.add)
      return created ?? { ...zone, id: '' }
    })

  const updateZone = (id: string, fields: ZoneChange): Promise<PresenceZone | null> =>
    tryRequest('updating zone', async () => {
      const request = sendZone('PUT', apiPath`/presence/zones/${id}`, fields)
      // Without a record from the hub, the list entry gets just the submitted fields.
      const updated = await zones.send(request, (zone) => zones.update(id, zone ?? fields))
      // Later values win: defaults, then the zone in the list, then the submitted fields. After a
      // bare "OK" for a zone that isn't in the list, the name and radius are therefore right, but
      // the position is NaN.
      return updated ?? { ...zoneDefaults, ...zones.get(id), ...fields, id }
    })

  async function deleteZone(id: string): Promise<boolean> {
    const isDone = await tryRequest('deleting zone', async () => {
      // The zone is removed in the callback, so it stays in the list if the hub refuses.
      await zones.send(apiDelete(apiPath`/presence/zones/${id}`), () => zones.remove(id))
      return true
    })
    return isDone ?? false
  }

  async function findDevice(deviceId: string): Promise<boolean> {
    const isSent = await tryRequest('sending find-device', async () => {
      await apiSend('POST', '/presence/find-device', { deviceId })
      return true
    })
    return isSent ?? false
  }

  // The person takes the position of whichever device reported last, even if that device isn't in
  // the list. Among the devices, just the one with the same id changes. An update for an unknown
  // person adds nobody.
  function applyLocation(update: LocationUpdate) {
    const { userId, deviceId, latitude, longitude, accuracy, timestamp } = update
    const place = { latitude, longitude }
    const deviceLocation = { ...place, locationAccuracy: accuracy, lastLocationUpdate: timestamp }
    users.update(userId, (user) => ({
      ...user,
      ...place,
      accuracy,
      lastUpdate: timestamp,
      devices: user.devices.map((device) =>
        device.id === deviceId ? { ...device, ...deviceLocation } : device,
      ),
    }))
  }

  let stopHandlers: (() => void)[] = []
  function stopListening() {
    stopHandlers.forEach((stop) => stop())
    stopHandlers = []
  }
  /** Listens for positions only while the map is open, because they change all day. */
  function setupSocketListeners() {
    // Removes earlier handlers first, so that calling this twice doesn't handle each event twice.
    stopListening()
    stopHandlers = [
      onHubEvent('location:update', applyLocation),
      onHubEvent('presence:zone-event', () => void users.reread()),
    ]
  }
  // Stopping the handlers isn't enough: the lists are paused too, so that a change of the hub
  // connection doesn't make them load while the map is closed.
  function teardownSocketListeners() {
    stopListening()
    users.pause()
    zones.pause()
  }

  onSessionEnd(() => {
    // Without this, a history request that is still running could count as the latest one after
    // the session has ended.
    historyReads.drop()
    presenceHistory.value = []
    historyUserId.value = null
    requestError.value = ''
  })

  return {
    userLocations: users.list,
    zones: zones.list,
    presenceHistory,
    historyUserId,
    loading: computed(() => users.loading.value || zones.loading.value),
    error,
    // Unlike `loadAll`, this and `fetchZones` leave an earlier request's error message in place.
    fetchUserLocations: () => users.load(),
    fetchZones: () => zones.load(),
    fetchPresenceHistory,
    loadAll,
    /** Requests a zone's current state, so that a save can merge the user's changes into it. */
    readZone: (id: string) => readFromList(readZones, id),
    createZone,
    updateZone,
    deleteZone,
    findDevice,
    setupSocketListeners,
    teardownSocketListeners,
  }
})

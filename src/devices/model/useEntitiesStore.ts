import { until } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { latestWins, singleFlight } from '@/core/async'
import { afterFirstScreen } from '@/core/firstScreen'
import { hubOnline, onHubConnect, onHubEvent } from '@/core/hubEvents'
import { isRecord } from '@/core/parseRecords'
import { changeLog, recordList, type RecordList } from '@/core/recordList'
import { isCloudMode } from '@/core/runtimeConfig'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'
import { useMissingValues } from './missingValues'
import {
  normalizeArea,
  normalizeDevice,
  normalizeIntegration,
  normalizeList,
  normalizeRoom,
  normalizeScene,
} from './normalizers'
import { groupRecords, indexById } from './records'
import { sortAreas, sortDevices, sortRooms } from './sorting'
import type { Area, Device, DeviceValueChange, Integration, Room, Scene } from './types'
import { applyValues, changedValues, useValueFeed } from './valueFeed'

const STALE_MS = 30_000
const RETRY_MS = 10_000

type Payload = { id: string } & Record<string, unknown>

/**
 * The client's copy of the home: read once after sign-in, then kept current by the hub's events.
 */
export const useEntitiesStore = defineStore('entities', () => {
  const log = changeLog()
  const devices = recordList<Device>(log)
  const rooms = recordList<Room>(log)
  const areas = recordList<Area>(log)
  const scenes = recordList<Scene>(log)
  const integrations = recordList<Integration>(log)
  const recordLists = [devices, rooms, areas, scenes, integrations]

  /** All device values by id. If two have the same id, the first one is used. */
  const values = computed(() =>
    indexById(devices.list.value.flatMap((item) => item.deviceValues ?? [])),
  )

  const loading = ref(false)
  const loaded = ref(false)
  const error = ref<string | null>(null)
  const lastUpdated = ref(0)

  const latest = latestWins()
  let isInUse = false
  let loadTimer: ReturnType<typeof setTimeout> | undefined
  let hasBeenOnline = false
  /** True if values may have changed since the devices were last requested. */
  let hasMissedChanges = false

  async function load(task: 'load' | 'refresh') {
    const isLatest = latest()
    clearTimeout(loadTimer)
    loading.value = true
    error.value = null
    const request = withReportedValues(readHome(missingValues.normalize), (home) => home.devices)
    try {
      await log.read(request, (home, repeat) => {
        if (!isLatest()) return
        devices.list.value = home.devices.map(missingValues.withKnownValues)
        rooms.list.value = home.rooms
        areas.list.value = home.areas
        scenes.list.value = home.scenes
        integrations.list.value = home.integrations
        repeat()
        missingValues.loadAllShown()
        loaded.value = true
        lastUpdated.value = Date.now()
        console.log(`[EntitiesStore] Home read: ${home.devices.length} devices`)
      })
    } catch (reason) {
      if (isLatest()) {
        console.error(`[EntitiesStore] Failed to ${task}:`, reason)
        error.value = `Failed to ${task} entities`
        scheduleLoad(STALE_MS)
      }
      throw reason
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  const loadFirst = singleFlight(() => load('load'))

  /** Loads the home unless it is already loaded. Rejects if a request fails. */
  function initialize(): Promise<void> {
    isInUse = true
    if (loaded.value) return Promise.resolve()
    if (isCloudMode() && !hubOnline.value && !loading.value) {
      console.log('[EntitiesStore] Skipping initialization in cloud mode (not connected to hub)')
      return Promise.resolve()
    }
    return loadFirst()
  }

  /** Loads the home again. Never rejects: after a failure the lists keep their records. */
  async function refresh(): Promise<void> {
    await (loaded.value ? load('refresh') : initialize()).catch(() => {})
  }

  function scheduleLoad(milliseconds: number) {
    clearTimeout(loadTimer)
    loadTimer = setTimeout(() => void refresh(), milliseconds)
  }

  const isStale = () => lastUpdated.value === 0 || Date.now() - lastUpdated.value > STALE_MS

  /**
   * Loads the values that changed while the app wasn't connected. The hub doesn't repeat the events
   * that the app has missed, so a closed door could be shown as open until it is moved again.
   *
   * This is also needed after the first connection, because values may have changed after the home
   * was loaded and before the app was connected. Only one such request runs at a time, even if the
   * connection drops often.
   */
  const loadMissedValues = singleFlight(async () => {
    await Promise.allSettled([initialize(), afterFirstScreen()])
    while (hasMissedChanges) {
      while (loading.value) await until(loading).toBe(false)
      if (!loaded.value) return
      hasMissedChanges = false
      await readValues()
    }
  })

  async function readValues() {
    const isLatest = latest()
    const request = withReportedValues(readDevices(missingValues.normalize), (list) => list)
    const sentDevices = await request.catch(() => null)
    if (!isLatest()) return
    if (!sentDevices) return scheduleLoad(RETRY_MS)
    const missedChanges = sentDevices.flatMap((device) => {
      const storedDevice = devices.get(device.id)
      return storedDevice ? changedValues(storedDevice, device) : []
    })
    assume(missedChanges)
    missingValues.loadAllShown()
  }

  /**
   * After each reconnect, load the devices again, because their values may have changed. Load
   * rooms, scenes and the other records only if they are older than 30 seconds. Otherwise the app
   * would reload the whole home all the time if the connection is unstable.
   */
  onHubConnect(() => {
    const missedSomething = hasBeenOnline
    hasBeenOnline = true
    if (!isInUse) return
    if (!loading.value && isStale()) {
      void refresh()
      return
    }
    hasMissedChanges = true
    void loadMissedValues()
    if (!missedSomething) return
    // Rooms, scenes and other records may have changed too. Load them when they are 30 seconds old.
    // If they are being loaded now, the response may be older than the missed events, so load them
    // again in 30 seconds.
    scheduleLoad(loading.value ? STALE_MS : lastUpdated.value + STALE_MS - Date.now())
  })

  onSessionEnd(() => {
    latest.drop()
    clearTimeout(loadTimer)
    isInUse = false
    hasBeenOnline = false
    loadFirst.drop()
    loadMissedValues.drop()
    loading.value = false
    loaded.value = false
    error.value = null
    lastUpdated.value = 0
    for (const { list } of recordLists) list.value = []
  })

  const feed = useValueFeed((changes) => {
    for (const [deviceId, values] of changes) applyValues(devices.get(deviceId), values)
  })
  const { assume, followDevice, pendingValuesOf, prioritizeDevice, withReportedValues, isNoisy } =
    feed
  const missingValues = useMissingValues(devices, feed)

  function followEvents<T extends { id: string }>(
    kind: string,
    records: RecordList<T>,
    normalize: (payload: object) => T,
    changesOf: (payload: Payload) => Partial<T> = normalize,
  ) {
    const onRecordEvent = (verb: string, apply: (payload: Payload) => void) =>
      onHubEvent<Payload>(`${kind.toLowerCase()}:${verb}`, (payload) => {
        if (!loaded.value && !loading.value) return
        console.log(`[EntitiesStore] ${kind} ${verb}:`, payload.id)
        apply(payload)
        lastUpdated.value = Date.now()
      })
    onRecordEvent('created', (payload) => {
      const record = normalize(payload)
      if (record.id) records.add(record)
    })
    onRecordEvent('updated', (payload) => records.update(payload.id, changesOf(payload)))
    onRecordEvent('deleted', (payload) => records.remove(payload.id))
  }

  /**
   * If only a picture has changed, the event contains just a few fields. Update only the pictures
   * then, because `normalizeDevice` would overwrite the fields that are missing in the event. Some
   * hubs also leave the values out of longer events. The device then keeps the known ones.
   */
  function deviceChanges(payload: Payload): Partial<Device> {
    if (Object.keys(payload).length > 4) {
      const { deviceValues, ...changes } = normalizeDevice(payload)
      return deviceValues ? { ...changes, deviceValues } : changes
    }
    const changes: Partial<Device> = {}
    if ('thumbnailUrl' in payload) changes.thumbnailUrl = payload.thumbnailUrl as string | null
    if ('statusThumbnailUrls' in payload) {
      changes.statusThumbnailUrls = payload.statusThumbnailUrls as string[] | null
    }
    return changes
  }

  followEvents('Device', devices, missingValues.normalize, deviceChanges)
  followEvents('Room', rooms, normalizeRoom)
  followEvents('Area', areas, normalizeArea)
  followEvents('Scene', scenes, normalizeScene)
  followEvents('Integration', integrations, normalizeIntegration)

  return {
    devices: devices.list,
    rooms: rooms.list,
    areas: areas.list,
    scenes: scenes.list,
    integrations: integrations.list,
    loading,
    loaded,
    error,
    lastUpdated,

    devicesByRoom: computed(() => groupRecords(devices.list.value, ({ roomId }) => roomId)),
    roomsByArea: computed(() => groupRecords(rooms.list.value, ({ areaId }) => areaId)),
    scenesByRoom: computed(() => groupRecords(scenes.list.value, ({ roomId }) => roomId)),
    sortedDevices: computed(() =>
      sortDevices(devices.list.value, rooms.list.value, areas.list.value),
    ),
    sortedRooms: computed(() => sortRooms(rooms.list.value, areas.list.value)),
    sortedAreas: computed(() => sortAreas(areas.list.value)),

    initialize,
    refresh,
    isStale,
    followDevice,
    loadMissingValues: missingValues.loadMissingValues,
    pendingValuesOf,
    prioritizeDevice,
    /**
     * Shows a value before the device has reported it. Only for controls that calculate the next
     * value from the shown one, such as the "+" and "−" of a target temperature (see `assume` in
     * `useSetpoint`).
     */
    assumeValue: (change: DeviceValueChange) => assume([change]),
    isNoisy,

    getDevice: devices.get,
    /** Returns a device value by its id. */
    getValue: (id: string) => values.value.get(id),
    addDevice: devices.add,
    updateDevice: devices.update,
    removeDevice: devices.remove,
    getRoom: rooms.get,
    addRoom: rooms.add,
    updateRoom: rooms.update,
    removeRoom: rooms.remove,
    getArea: areas.get,
    addArea: areas.add,
    updateArea: areas.update,
    removeArea: areas.remove,
    getScene: scenes.get,
    addScene: scenes.add,
    updateScene: scenes.update,
    removeScene: scenes.remove,
    getIntegration: integrations.get,
    addIntegration: integrations.add,
    updateIntegration: integrations.update,
    removeIntegration: integrations.remove,
  }
})

const readList = async <T extends { id: string }>(
  path: string,
  normalize: (record: object) => T,
): Promise<T[]> => normalizeList(await apiJson(path), normalize)

type NormalizeDevice = (sent: object) => Device

/** Some hubs respond with the list of devices, others with an object that contains it. */
async function readDevices(normalize: NormalizeDevice) {
  const answer = await apiJson('/devices', { long: true })
  return normalizeList(isRecord(answer) ? answer.devices : answer, normalize)
}

async function readHome(normalize: NormalizeDevice) {
  const [devices, rooms, areas, scenes, integrations] = await Promise.all([
    readDevices(normalize),
    readList('/rooms', normalizeRoom),
    readList('/areas', normalizeArea),
    readList('/scenes', normalizeScene),
    readList('/integrations', normalizeIntegration),
  ])
  return { devices, rooms, areas, scenes, integrations }
}

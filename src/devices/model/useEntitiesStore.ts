import { until } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { latestWins, singleFlight } from '@/core/async'
import { afterFirstScreen } from '@/core/firstScreen'
import { hubOnline, onHubConnect, onHubEvent } from '@/core/hubEvents'
import { changeLog, recordList, type RecordList } from '@/core/recordList'
import { isCloudMode } from '@/core/runtimeConfig'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'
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
import { mergeChanges, takeValues, unheardOf, useValueFeed, type ValueChanges } from './valueFeed'

const STALE_MS = 30_000
const RETRY_MS = 10_000

type Payload = { id: string } & Record<string, unknown>

/** The client's copy of the home: read once after sign-in, then kept current by the hub's events. */
export const useEntitiesStore = defineStore('entities', () => {
  const log = changeLog()
  const devices = recordList<Device>(log)
  const rooms = recordList<Room>(log)
  const areas = recordList<Area>(log)
  const scenes = recordList<Scene>(log)
  const integrations = recordList<Integration>(log)
  const kinds = [devices, rooms, areas, scenes, integrations]

  /** Of two values with one id the first counts. */
  const values = computed(() =>
    indexById(devices.list.value.flatMap((item) => item.deviceValues ?? [])),
  )

  const loading = ref(false)
  const loaded = ref(false)
  const error = ref<string | null>(null)
  const lastUpdated = ref(0)

  const latest = latestWins()
  let wanted = false
  let nextLoad: ReturnType<typeof setTimeout> | undefined
  let hasBeenOnline = false
  /** Something may have changed since the devices were last asked for. */
  let isBehind = false
  /** How many answers with devices are on their way. */
  let reads = 0
  /** The values that the hub reported since the newest of them was asked for: it may be older. */
  let meanwhile: ValueChanges = new Map()

  async function load(task: 'load' | 'refresh') {
    const isLatest = latest()
    clearTimeout(nextLoad)
    loading.value = true
    error.value = null
    meanwhile = new Map()
    reads++
    try {
      await log.read(readHome(), (home, repeat) => {
        if (!isLatest()) return
        for (const device of home.devices) takeValues(device, meanwhile.get(device.id))
        devices.list.value = home.devices
        rooms.list.value = home.rooms
        areas.list.value = home.areas
        scenes.list.value = home.scenes
        integrations.list.value = home.integrations
        repeat()
        loaded.value = true
        lastUpdated.value = Date.now()
        console.log(`[EntitiesStore] Home read: ${home.devices.length} devices`)
      })
    } catch (reason) {
      if (isLatest()) {
        console.error(`[EntitiesStore] Failed to ${task}:`, reason)
        error.value = `Failed to ${task} entities`
        loadIn(STALE_MS)
      }
      throw reason
    } finally {
      reads--
      if (isLatest()) loading.value = false
    }
  }

  const loadFirst = singleFlight(() => load('load'))

  /** Loads the home unless it is there already. Raises the load's error. */
  function initialize(): Promise<void> {
    wanted = true
    if (loaded.value) return Promise.resolve()
    if (isCloudMode() && !hubOnline.value && !loading.value) {
      console.log('[EntitiesStore] Skipping initialization in cloud mode (not connected to hub)')
      return Promise.resolve()
    }
    return loadFirst()
  }

  /** Loads the home again. Never fails: the lists then keep what they hold. */
  async function refresh(): Promise<void> {
    await (loaded.value ? load('refresh') : initialize()).catch(() => {})
  }

  function loadIn(milliseconds: number) {
    clearTimeout(nextLoad)
    nextLoad = setTimeout(() => void refresh(), milliseconds)
  }

  const isStale = () => lastUpdated.value === 0 || Date.now() - lastUpdated.value > STALE_MS

  /**
   * What changes while no connection stands is told to nobody, be it after a drop or between the first
   * answer and the first event: a door would stay open on the wall until somebody moves it again.
   * However often the line drops, the devices are on their way once at a time.
   */
  const catchUp = singleFlight(async () => {
    await Promise.allSettled([initialize(), afterFirstScreen()])
    while (isBehind) {
      while (loading.value) await until(loading).toBe(false)
      if (!loaded.value) return
      isBehind = false
      await readValues()
    }
  })

  async function readValues() {
    const isLatest = latest()
    meanwhile = new Map()
    reads++
    const sent = await readDevices().catch(() => null)
    reads--
    if (!isLatest()) return
    if (!sent) return loadIn(RETRY_MS)
    const missed = sent.flatMap((device) => {
      const known = devices.get(device.id)
      const newer = [meanwhile.get(device.id), heardOf(device.id)]
      return (known ? unheardOf(known, device) : []).filter(
        ({ valueKey }) => !newer.some((values) => values?.has(valueKey)),
      )
    })
    assume(missed)
  }

  /**
   * What the devices hold is read after each drop, the rest of the home at its own pace: a shaky
   * connection must not load all the time.
   */
  onHubConnect(() => {
    const missedSomething = hasBeenOnline
    hasBeenOnline = true
    if (!wanted) return
    if (!loading.value && isStale()) {
      void refresh()
      return
    }
    isBehind = true
    void catchUp()
    if (!missedSomething) return
    // What is being read may be older than what was missed.
    loadIn(loading.value ? STALE_MS : lastUpdated.value + STALE_MS - Date.now())
  })

  onSessionEnd(() => {
    latest.drop()
    clearTimeout(nextLoad)
    wanted = false
    hasBeenOnline = false
    loadFirst.drop()
    catchUp.drop()
    loading.value = false
    loaded.value = false
    error.value = null
    lastUpdated.value = 0
    for (const { list } of kinds) list.value = []
  })

  const { assume, followDevice, heardOf, awaitAnswer, isNoisy } = useValueFeed((changes) => {
    if (reads > 0) mergeChanges(meanwhile, changes)
    for (const [deviceId, values] of changes) takeValues(devices.get(deviceId), values)
  })

  function keepCurrent<T extends { id: string }>(
    kind: string,
    records: RecordList<T>,
    normalize: (payload: object) => T,
    changesOf: (payload: Payload) => Partial<T> = normalize,
  ) {
    const hear = (verb: string, apply: (payload: Payload) => void) =>
      onHubEvent<Payload>(`${kind.toLowerCase()}:${verb}`, (payload) => {
        if (!loaded.value && !loading.value) return
        console.log(`[EntitiesStore] ${kind} ${verb}:`, payload.id)
        apply(payload)
        lastUpdated.value = Date.now()
      })
    hear('created', (payload) => {
      const record = normalize(payload)
      if (record.id) records.add(record)
    })
    hear('updated', (payload) => records.update(payload.id, changesOf(payload)))
    hear('deleted', (payload) => records.remove(payload.id))
  }

  /** Pictures change by themselves and arrive as a small patch; anything else is a whole device. */
  function deviceChanges(payload: Payload): Partial<Device> {
    if (Object.keys(payload).length > 4) return normalizeDevice(payload)
    const changes: Partial<Device> = {}
    if ('thumbnailUrl' in payload) changes.thumbnailUrl = payload.thumbnailUrl as string | null
    if ('statusThumbnailUrls' in payload) {
      changes.statusThumbnailUrls = payload.statusThumbnailUrls as string[] | null
    }
    return changes
  }

  keepCurrent('Device', devices, normalizeDevice, deviceChanges)
  keepCurrent('Room', rooms, normalizeRoom)
  keepCurrent('Area', areas, normalizeArea)
  keepCurrent('Scene', scenes, normalizeScene)
  keepCurrent('Integration', integrations, normalizeIntegration)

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
    heardOf,
    awaitAnswer,
    /** For the few values that people see change before the device reports them. */
    assumeValue: (change: DeviceValueChange) => assume([change]),
    isNoisy,

    getDevice: devices.get,
    /** A device's value, whichever device it is. */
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

const read = async <T extends { id: string }>(
  path: string,
  normalize: (record: object) => T,
): Promise<T[]> => normalizeList(await apiJson(path), normalize)

const readDevices = async () =>
  normalizeList(await apiJson('/devices', { long: true }), normalizeDevice)

async function readHome() {
  const [devices, rooms, areas, scenes, integrations] = await Promise.all([
    readDevices(),
    read('/rooms', normalizeRoom),
    read('/areas', normalizeArea),
    read('/scenes', normalizeScene),
    read('/integrations', normalizeIntegration),
  ])
  return { devices, rooms, areas, scenes, integrations }
}

import { ref, shallowRef, type Ref, type UnwrapNestedRefs } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList, isRecord, withDefaults } from '@/core/hubList'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson } from '@/core/transport'
import type {
  WaterZone,
  ZoneFields,
  ZoneLogEntry,
  ZoneOutput,
  ZoneSchedule,
  ZoneSensor,
} from './types'

type Service = 'irrigation' | 'pool'
type Method = 'POST' | 'PUT' | 'DELETE'
type Config = Record<string, unknown>
type List = 'sensors' | 'outputs' | 'waterSources' | 'schedules'
type Alarm = 'leakDetected' | 'chemicalAlert' | 'temperatureAlert'

const LOG_ENTRIES = 100

export const zoneDefaults = {
  id: '',
  zoneName: '',
  mode: 'OFF',
  enabled: true,
  sortOrder: 0,
  config: null,
  sensors: [],
  outputs: [],
  schedules: [],
  runtime: null,
}

/** A zone as its screens need it: what is missing gets its default, what is unknown goes. */
export function normalizeZone<Z extends WaterZone>(record: object, defaults: Z): Z {
  const read = withDefaults(record as Z, defaults) as unknown as Record<string, unknown>
  return Object.fromEntries(
    Object.keys(defaults).map((name) => {
      const value = read[name]
      return [name, Array.isArray(value) ? value.filter(isRecord) : value]
    }),
  ) as unknown as Z
}

/**
 * The zones of one service: what both stores have in common, and in `parts` what each builds its
 * own operations from. The hub runs the zones; what they do shows when its events say so.
 */
export function waterZones<Z extends WaterZone>(
  service: Service,
  normalize: (record: object) => Z,
) {
  const zones = shallowRef<Z[]>([])
  const loading = ref(false)
  const error = ref<string | null>(null)
  const logs = shallowRef<Record<string, ZoneLogEntry[]>>({})

  const latest = latestWins()
  const recounts: (() => void)[] = []
  let isWanted = false
  /** What happened since the newest read began: its answer may be older than that. */
  let sinceRead: (() => void)[] = []

  function apply(change: () => void) {
    change()
    if (loading.value) sinceRead.push(change)
  }

  function changeZone(zoneId: string, changes: (zone: Z) => Partial<WaterZone>) {
    zones.value = zones.value.map((zone) =>
      zone.id === zoneId ? { ...zone, ...changes(zone) } : zone,
    )
  }

  /** Never fails: `error` tells, and the zones stay as they were. */
  async function fetchZones(): Promise<void> {
    const isLatest = latest()
    isWanted = true
    sinceRead = []
    loading.value = true
    error.value = null
    try {
      const answer = hubList<Z>((await apiJson(`/${service}/zones`)) ?? [], 'id')
      if (!isLatest()) return
      zones.value = answer.map(normalize)
      recounts.forEach((recount) => recount())
      sinceRead.forEach((change) => change())
    } catch (reason) {
      if (isLatest()) error.value = (reason as Error).message || `Failed to load ${service} zones`
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /** Raises what the hub refuses; nothing has changed here then. */
  async function send<T>(
    method: Method,
    path: string,
    body?: object,
    take: (answer: T) => void = () => {},
  ): Promise<T> {
    const isSame = sameSession()
    const answer = await apiJson<T>(path, { method, body: body && JSON.stringify(body) })
    if (isSame()) apply(() => take(answer))
    return answer
  }

  const zonePath = (zoneId: string) => apiPath`/${service}/zones/${zoneId}`

  /** Something that the hub does with a zone, and reports by events. */
  const tell = (zoneId: string, what: string, body?: object) =>
    send<unknown>('POST', `${zonePath(zoneId)}/${what}`, body)

  function changeList(zoneId: string, list: List, change: (items: { id: string }[]) => object[]) {
    changeZone(zoneId, (zone) => ({ [list]: change(zone[list] ?? []) }))
  }

  /** What belongs to a zone has its path there when it is added, and one of its own afterwards. */
  const add = <T extends { id: string }>(zoneId: string, list: List, kind: string, body: object) =>
    send<T>('POST', `${zonePath(zoneId)}/${kind}`, body, (item) => {
      if (!isRecord(item)) return
      changeList(zoneId, list, (items) => [...items.filter(({ id }) => id !== item.id), item])
    })

  async function remove(zoneId: string, list: List, kind: string, id: string): Promise<void> {
    await send('DELETE', apiPath`/${service}/${kind}/${id}`, undefined, () =>
      changeList(zoneId, list, (items) => items.filter((item) => item.id !== id)),
    )
  }

  /** A warning for the whole service, which every zone then shows. */
  function alarm(field: Alarm, raised: string, cleared: string): Ref<boolean> {
    const isRaised = ref(false)
    const set = (value: boolean) => () =>
      apply(() => {
        isRaised.value = value
        zones.value = zones.value.map((zone) =>
          zone.runtime ? { ...zone, runtime: { ...zone.runtime, [field]: value } } : zone,
        )
      })
    onHubEvent(`${service}:${raised}`, set(true))
    onHubEvent(`${service}:${cleared}`, set(false))
    recounts.push(() => {
      isRaised.value = zones.value.some(({ runtime }) => runtime?.[field])
    })
    return isRaised
  }

  onHubEvent<{ zoneId: string } & NonNullable<WaterZone['runtime']>>(
    `${service}:zone_updated`,
    ({ zoneId, ...runtime }) =>
      apply(() =>
        changeZone(zoneId, (zone) => ({
          mode: runtime.mode,
          runtime: zone.runtime && runtime,
        })),
      ),
  )
  // What changed while no events came is only known to the hub.
  onHubConnect(() => {
    if (isWanted) void fetchZones()
  })
  onSessionEnd(() => {
    latest.drop()
    isWanted = false
    sinceRead = []
    zones.value = []
    logs.value = {}
    loading.value = false
    error.value = null
    recounts.forEach((recount) => recount())
  })

  const common = {
    zones,
    loading,
    error,
    logs,
    fetchZones,

    async createZone(fields: ZoneFields): Promise<Z> {
      const answer = await send<object>('POST', `/${service}/zones`, fields, (record) => {
        if (!isRecord(record)) return
        const zone = normalize(record)
        zones.value = [...zones.value.filter(({ id }) => id !== zone.id), zone]
      })
      return normalize(answer ?? {})
    },
    async updateZone(zoneId: string, changes: Partial<ZoneFields>): Promise<Z> {
      const answer = await send<object>('PUT', zonePath(zoneId), changes, (record) => {
        if (isRecord(record)) changeZone(zoneId, () => normalize(record))
      })
      return normalize(answer ?? {})
    },
    async deleteZone(zoneId: string): Promise<void> {
      await send('DELETE', zonePath(zoneId), undefined, () => {
        zones.value = zones.value.filter(({ id }) => id !== zoneId)
      })
    },

    startZone: (zoneId: string, durationSeconds: number) =>
      tell(zoneId, 'start', { durationSeconds }),
    stopZone: (zoneId: string) => tell(zoneId, 'stop'),

    addSensor: (zoneId: string, deviceId: string, sensorRole: string, config?: Config) =>
      add<ZoneSensor>(zoneId, 'sensors', 'sensors', { deviceId, sensorRole, config }),
    deleteSensor: (id: string, zoneId: string) => remove(zoneId, 'sensors', 'sensors', id),
    addOutput: (zoneId: string, deviceId: string, outputRole: string, config?: Config) =>
      add<ZoneOutput>(zoneId, 'outputs', 'outputs', { deviceId, outputRole, config }),
    deleteOutput: (id: string, zoneId: string) => remove(zoneId, 'outputs', 'outputs', id),

    createSchedule: (zoneId: string, schedule: object) =>
      add<ZoneSchedule>(zoneId, 'schedules', 'schedules', schedule),
    updateSchedule: (id: string, zoneId: string, changes: object) =>
      send<ZoneSchedule>('PUT', apiPath`/${service}/schedules/${id}`, changes, (answer) =>
        changeList(zoneId, 'schedules', (items) =>
          items.map((item) => (item.id === id ? { ...item, ...answer } : item)),
        ),
      ),
    deleteSchedule: (id: string, zoneId: string) => remove(zoneId, 'schedules', 'schedules', id),

    async fetchLog(zoneId: string, limit = LOG_ENTRIES): Promise<ZoneLogEntry[]> {
      const isSame = sameSession()
      const answer = await apiJson(withQuery(`${zonePath(zoneId)}/log`, { limit }))
      const entries = hubList<ZoneLogEntry>(answer ?? [], 'id', { eventType: '', createdAt: '' })
      if (isSame()) logs.value = { ...logs.value, [zoneId]: entries }
      return entries
    },
  }

  return { common, parts: { tell, add, remove, alarm } }
}

/** Either store, for the screens that both services share. */
export type WaterStore = UnwrapNestedRefs<ReturnType<typeof waterZones<WaterZone>>['common']>

import { ref, shallowRef, type Ref, type UnwrapNestedRefs } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'
import { serviceZones, type MemberList } from '../serviceZones'
import type {
  WaterZone,
  ZoneFields,
  ZoneLogEntry,
  ZoneOutput,
  ZoneSchedule,
  ZoneSensor,
} from './types'

type Config = Record<string, unknown>
type List = 'sensors' | 'outputs' | 'waterSources' | 'schedules'
type Alarm = 'leakDetected' | 'chemicalAlert' | 'temperatureAlert'

const LOG_ENTRIES = 100

/** Default values for the fields that zones of irrigation and pool have in common. */
export const zoneDefaults = {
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

/**
 * The common part of the stores for irrigation and pool. `common` goes into the store as it is;
 * from `parts`, each store builds its own functions. The hub starts and stops the zones. After a
 * command, a zone only changes in the store when the hub reports the change in an event.
 */
export function waterZones<Z extends WaterZone>(
  service: 'irrigation' | 'pool',
  normalize: (sent: unknown) => Z,
) {
  const logs = shallowRef<Record<string, ZoneLogEntry[]>>({})
  const alarms: { field: Alarm; isRaised: Ref<boolean> }[] = []

  const zoneList = serviceZones<Z>(`/${service}/zones`, {
    normalize,
    errorText: `Failed to load ${service} zones`,
    onLoaded(zones) {
      for (const { field, isRaised } of alarms) {
        isRaised.value = zones.some(({ runtime }) => runtime?.[field])
      }
    },
  })

  const zonePath = (zoneId: string) => apiPath`/${service}/zones/${zoneId}`

  /** Tells the hub to do something with a zone, such as `start`. The result arrives as an event. */
  const sendCommand = (zoneId: string, action: string, body?: object) =>
    apiSend('POST', `${zonePath(zoneId)}/${action}`, body)

  /**
   * Adds a device or schedule to a zone. The path of this request contains the zone, such as
   * `/irrigation/zones/lawn/sensors`. Later requests about the same device or schedule have a path
   * without the zone, such as `/irrigation/sensors/7`.
   */
  const add = <T extends { id: string }>(
    zoneId: string,
    list: List,
    pathName: string,
    body: object,
  ) =>
    zoneList.saveMember<T>(
      'POST',
      `${zonePath(zoneId)}/${pathName}`,
      body,
      zoneId,
      list as MemberList<Z>,
    )
  const remove = (zoneId: string, list: List, pathName: string, id: string) =>
    zoneList.deleteMember(apiPath`/${service}/${pathName}/${id}`, zoneId, list as MemberList<Z>, id)

  /**
   * Creates the state of an alarm that concerns the whole service. When the alarm is raised or
   * cleared, all zones show it.
   */
  function createAlarm(field: Alarm, raisedEvent: string, clearedEvent: string): Ref<boolean> {
    const isRaised = ref(false)
    const setAlarm = (value: boolean) => () =>
      zoneList.applyChange(() => {
        isRaised.value = value
        for (const { id, runtime } of zoneList.list.value) {
          if (runtime)
            zoneList.update(id, { runtime: { ...runtime, [field]: value } } as Partial<Z>)
        }
      })
    onHubEvent(`${service}:${raisedEvent}`, setAlarm(true))
    onHubEvent(`${service}:${clearedEvent}`, setAlarm(false))
    alarms.push({ field, isRaised })
    return isRaised
  }

  zoneList.onZoneEvent<NonNullable<WaterZone['runtime']>>(
    `${service}:zone_updated`,
    (zoneId, runtime) =>
      zoneList.update(zoneId, (zone) => ({
        ...zone,
        mode: runtime.mode,
        runtime: zone.runtime && { ...runtime },
      })),
  )
  onSessionEnd(() => {
    logs.value = {}
    for (const { isRaised } of alarms) isRaised.value = false
  })

  const common = {
    zones: zoneList.list,
    loading: zoneList.loading,
    error: zoneList.error,
    logs,
    fetchZones: () => zoneList.load(),
    reread: zoneList.reread,
    readZones: zoneList.readZones,
    readZone: zoneList.readZone,

    createZone: (fields: ZoneFields) => zoneList.createZone(fields),
    updateZone: (zoneId: string, changes: Partial<ZoneFields>) =>
      zoneList.updateZone(zoneId, changes),
    deleteZone: zoneList.deleteZone,

    startZone: (zoneId: string, durationSeconds: number) =>
      sendCommand(zoneId, 'start', { durationSeconds }),
    stopZone: (zoneId: string) => sendCommand(zoneId, 'stop'),

    addSensor: (zoneId: string, deviceId: string, sensorRole: string, config?: Config) =>
      add<ZoneSensor>(zoneId, 'sensors', 'sensors', { deviceId, sensorRole, config }),
    deleteSensor: (id: string, zoneId: string) => remove(zoneId, 'sensors', 'sensors', id),
    addOutput: (zoneId: string, deviceId: string, outputRole: string, config?: Config) =>
      add<ZoneOutput>(zoneId, 'outputs', 'outputs', { deviceId, outputRole, config }),
    deleteOutput: (id: string, zoneId: string) => remove(zoneId, 'outputs', 'outputs', id),

    createSchedule: (zoneId: string, schedule: object) =>
      add<ZoneSchedule>(zoneId, 'schedules', 'schedules', schedule),
    updateSchedule: (id: string, zoneId: string, changes: object) =>
      zoneList.changeMember<ZoneSchedule>(
        'PUT',
        apiPath`/${service}/schedules/${id}`,
        changes,
        zoneId,
        'schedules' as MemberList<Z>,
        id,
      ),
    deleteSchedule: (id: string, zoneId: string) => remove(zoneId, 'schedules', 'schedules', id),

    async fetchLog(zoneId: string, limit = LOG_ENTRIES): Promise<ZoneLogEntry[]> {
      const isSameSession = sameSession()
      const answer = await apiJson(withQuery(`${zonePath(zoneId)}/log`, { limit }))
      const entries = parseRecords<ZoneLogEntry>(answer ?? [], 'id', {
        eventType: '',
        createdAt: '',
      })
      if (isSameSession()) logs.value = { ...logs.value, [zoneId]: entries }
      return entries
    },
  }

  return { common, parts: { sendCommand, add, remove, createAlarm } }
}

/** The type of both stores, for components that work with either. */
export type WaterStore = UnwrapNestedRefs<ReturnType<typeof waterZones<WaterZone>>['common']>

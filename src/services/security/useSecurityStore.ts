/*
 * Keeps the security zones, the ids of zones with an active alarm and the loaded log entries, and
 * sends the user's changes to the hub. `serviceZones` does the shared work: it loads the list,
 * applies confirmed changes and passes on zone events. Settings and members change here once the
 * hub has answered the request, whereas modes and alarms follow the events. The alarm ids are a
 * separate set, rebuilt at each load and adjusted by events in between, so each path that changes
 * an alarm has to update it too.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'
import { serviceZones, zoneNormalizer } from '../serviceZones'
import type {
  ArmMode,
  EmergencyContact,
  SecurityArmedValue,
  SecurityLogEntry,
  SecurityOutput,
  SecurityPanel,
  SecurityRuntime,
  SecuritySensor,
  SecurityZone,
  ZoneForm,
} from './types'
import { isAlarmActive, liveMode } from './zoneState'

/**
 * Defaults for what the hub leaves out. An answer with just `id` and `zoneName` becomes a disarmed
 * zone with an exit delay of 30 seconds and empty lists, so a partial answer can't be told from a
 * zone that really has no sensors.
 */
export const normalizeSecurityZone = zoneNormalizer<SecurityZone>({
  zoneName: '',
  icon: 'shield',
  alarmZoneDeviceId: null,
  mode: 'DISARMED',
  pendingMode: null,
  alarmActive: false,
  alarmTriggeredAt: null,
  exitDelaySeconds: 30,
  autoArmEnabled: false,
  autoArmMode: 'ARMED_AWAY',
  autoArmSchedule: [],
  autoArmOnLeave: false,
  autoDisarmOnArrive: false,
  sortOrder: 0,
  enabled: true,
  sensors: [],
  armedValues: [],
  outputs: [],
  panels: [],
  emergencyContacts: [],
  runtime: null,
})

/**
 * The security zones. When the user arms or disarms a zone or raises an alarm, the zone only
 * changes in this store after the hub has reported the change in an event.
 */
export const useSecurityStore = defineStore('security', () => {
  // An `security:alarm_triggered` event only adds the id here and leaves the zone's own
  // `alarmActive` alone, so this set can know of an alarm before the zone does.
  const activeAlarmZoneIds = ref(new Set<string>())
  /** The loaded log entries of each zone, by the zone's id. */
  const alarmLog = ref<Record<string, SecurityLogEntry[]>>({})

  const zoneList = serviceZones<SecurityZone>('/security/zones', {
    normalize: normalizeSecurityZone,
    errorText: 'Failed to load security zones',
    // Builds a new set instead of adding to the old one, so that alarms that ended while the
    // connection was lost disappear.
    onLoaded(zones) {
      activeAlarmZoneIds.value = new Set(zones.filter(isAlarmActive).map(({ id }) => id))
    },
  })
  const { saveMember, changeMember, deleteMember } = zoneList

  // Goes through `applyChange` so that the change is repeated if the list is being loaded.
  // Otherwise `onLoaded` would overwrite it with the alarms from an older answer.
  const setAlarm = (zoneId: string, isActive: boolean) =>
    zoneList.applyChange(() => {
      if (isActive) activeAlarmZoneIds.value.add(zoneId)
      else activeAlarmZoneIds.value.delete(zoneId)
    })

  zoneList.onZoneEvent<SecurityRuntime>('security:zone_updated', (zoneId, event) => {
    const { mode, pendingMode, alarmActive, alarmTriggeredAt } = event
    zoneList.update(zoneId, (zone) => {
      // If the event has no mode, keep the last one. Otherwise the zone would be shown as disarmed.
      const state = { mode: mode || liveMode(zone), pendingMode, alarmActive, alarmTriggeredAt }
      // The state is written to both places, because `liveMode` prefers `runtime` and
      // `isAlarmActive` is true if either of them reports an alarm. A zone without `runtime` keeps
      // null and is read from its own fields.
      return { ...zone, ...state, runtime: zone.runtime && { ...zone.runtime, ...state } }
    })
    setAlarm(zoneId, alarmActive)
  })
  zoneList.onZoneEvent('security:alarm_triggered', (zoneId) => setAlarm(zoneId, true))
  // Neither the alarms nor the log entries of one user may be shown to the next.
  onSessionEnd(() => {
    activeAlarmZoneIds.value = new Set()
    alarmLog.value = {}
  })

  // The returned zone is built from the answer to the `PUT` alone, so its lists can be empty even
  // if the zone has members. Read `zones` for the complete zone once the list has been loaded
  // again.
  async function updateZone(zoneId: string, form: ZoneForm): Promise<SecurityZone> {
    const zone = await zoneList.updateZone(zoneId, form)
    // Some hubs respond without the zone's sensors, contacts and other lists.
    void zoneList.reread()
    return zone
  }
  async function deleteZone(zoneId: string): Promise<void> {
    await zoneList.deleteZone(zoneId)
    // Removing the zone from the list doesn't touch the set, so the deleted zone would still count
    // as alarmed until the next load.
    setAlarm(zoneId, false)
  }

  // When this resolves, the hub has accepted the request, but the zone may still be in its exit
  // delay with the old mode.
  const armZone = (zoneId: string, mode: ArmMode, pin: string) =>
    apiSend('POST', apiPath`/security/zones/${zoneId}/arm`, { mode, pin })
  const disarmZone = (zoneId: string, pin: string) =>
    apiSend('POST', apiPath`/security/zones/${zoneId}/disarm`, { pin })
  async function panicAlarm(zoneId: string): Promise<void> {
    await apiSend('POST', apiPath`/security/zones/${zoneId}/panic`)
  }

  // The result replaces the zone's stored entries even if `limit` is smaller: after a reading of
  // 50, one with a limit of 20 leaves at most 20. If the session has ended in the meantime, the
  // caller still gets the entries, but they aren't stored.
  async function fetchAlarmLog(zoneId: string, limit = 50): Promise<SecurityLogEntry[]> {
    const isSameSession = sameSession()
    const answer = await apiJson(withQuery(apiPath`/security/zones/${zoneId}/log`, { limit }))
    const entries = parseRecords<SecurityLogEntry>(answer ?? [], 'id')
    if (isSameSession()) alarmLog.value[zoneId] = entries
    return entries
  }

  const addSensor = (zoneId: string, deviceId: string) =>
    saveMember<SecuritySensor>(
      'POST',
      apiPath`/security/zones/${zoneId}/sensors`,
      { deviceId },
      zoneId,
      'sensors',
    )
  // The caller doesn't pass the zone, so it is looked up by the sensor. If no loaded zone has the
  // sensor, the request is sent all the same and the hub decides.
  function updateSensor(sensorId: string, patch: Partial<SecuritySensor>) {
    const zone = zoneList.list.value.find(({ sensors }) =>
      sensors.some(({ id }) => id === sensorId),
    )
    return changeMember<SecuritySensor>(
      'PATCH',
      apiPath`/security/sensors/${sensorId}`,
      patch,
      zone?.id ?? '',
      'sensors',
      sensorId,
    )
  }
  const deleteSensor = (sensorId: string, zoneId: string) =>
    deleteMember(apiPath`/security/sensors/${sensorId}`, zoneId, 'sensors', sensorId)

  const addOutput = (zoneId: string, deviceId: string, autoShutoffSeconds?: number) =>
    saveMember<SecurityOutput>(
      'POST',
      apiPath`/security/zones/${zoneId}/outputs`,
      { deviceId, autoShutoffSeconds },
      zoneId,
      'outputs',
    )
  const deleteOutput = (outputId: string, zoneId: string) =>
    deleteMember(apiPath`/security/outputs/${outputId}`, zoneId, 'outputs', outputId)

  const addPanel = (zoneId: string, deviceId: string) =>
    saveMember<SecurityPanel>(
      'POST',
      apiPath`/security/zones/${zoneId}/panels`,
      { deviceId },
      zoneId,
      'panels',
    )
  const updatePanel = (panelId: string, zoneId: string, patch: Partial<SecurityPanel>) =>
    changeMember<SecurityPanel>(
      'PATCH',
      apiPath`/security/panels/${panelId}`,
      patch,
      zoneId,
      'panels',
      panelId,
    )
  const removePanel = (panelId: string, zoneId: string) =>
    deleteMember(apiPath`/security/panels/${panelId}`, zoneId, 'panels', panelId)

  // The answer contains the new device, not the zone, so only its id is copied into the zone.
  // Without an id in the answer, the field becomes null.
  const createAlarmZoneDevice = (zoneId: string) =>
    zoneList.send(
      apiSend<{ id?: string } | null>('POST', apiPath`/security/zones/${zoneId}/alarm-device`),
      (device) => zoneList.update(zoneId, { alarmZoneDeviceId: device?.id ?? null }),
    )

  // Hands the values straight to the caller; the zone's `armedValues` in the list stay as they
  // are.
  const getArmedValues = (zoneId: string) =>
    apiJson<SecurityArmedValue[]>(apiPath`/security/zones/${zoneId}/armed-values`)
  // A value with an id is updated under its own path, and one without is created below the zone.
  // `zoneId` comes last in the body, so it overrides one inside `value`.
  const upsertArmedValue = (zoneId: string, value: Partial<SecurityArmedValue>) =>
    saveMember<SecurityArmedValue>(
      value.id ? 'PUT' : 'POST',
      value.id
        ? apiPath`/security/armed-values/${value.id}`
        : apiPath`/security/zones/${zoneId}/armed-values`,
      { ...value, zoneId },
      zoneId,
      'armedValues',
    )
  const deleteArmedValue = (armedValueId: string, zoneId: string) =>
    deleteMember(
      apiPath`/security/armed-values/${armedValueId}`,
      zoneId,
      'armedValues',
      armedValueId,
    )

  // The contact in the answer replaces the stored one as a whole, unlike in `updateSensor`, which
  // merges. Fields that the hub leaves out of its answer are therefore missing from the list until
  // the next load.
  const saveContact = (contact: Partial<EmergencyContact>) =>
    saveMember<EmergencyContact>(
      contact.id ? 'PUT' : 'POST',
      contact.id ? apiPath`/security/contacts/${contact.id}` : '/security/contacts',
      contact,
      // Some hubs send a contact's zone id as a number. In `zones` the ids are strings, so a number
      // would not find the zone.
      String(contact.zoneId ?? ''),
      'emergencyContacts',
    )
  const deleteContact = (contactId: string, zoneId = '') =>
    deleteMember(apiPath`/security/contacts/${contactId}`, zoneId, 'emergencyContacts', contactId)

  async function setUserSecurityPin(userId: string, pin: string): Promise<void> {
    await apiSend('PUT', apiPath`/security/users/${userId}/security-pin`, { pin })
  }
  /**
   * Sets the PIN for a user who is forced to disarm the alarm. It disarms the zone like the normal
   * PIN, but the hub also calls for help, without showing this on the screen.
   */
  async function setUserDuressPin(userId: string, pin: string): Promise<void> {
    await apiSend('PUT', apiPath`/security/users/${userId}/duress-pin`, { pin })
  }

  return {
    zones: zoneList.list,
    loading: zoneList.loading,
    error: zoneList.error,
    /**
     * False if the zones may have changed without this client knowing, for example while the
     * connection is lost.
     */
    isCurrent: zoneList.isCurrent,
    alarmLog,
    activeAlarmZoneIds,
    // Wrapped so that an argument from the caller, such as a click event, isn't passed on to
    // `load`.
    fetchZones: () => zoneList.load(),
    reread: zoneList.reread,
    readZones: zoneList.readZones,
    readZone: zoneList.readZone,
    // Narrows the parameter: `serviceZones` accepts any object, but a security zone is created
    // from the fields of the editor.
    createZone: (form: ZoneForm) => zoneList.createZone(form),
    updateZone,
    deleteZone,
    armZone,
    disarmZone,
    panicAlarm,
    fetchAlarmLog,
    addSensor,
    updateSensor,
    deleteSensor,
    addOutput,
    deleteOutput,
    addPanel,
    updatePanel,
    removePanel,
    createAlarmZoneDevice,
    getArmedValues,
    upsertArmedValue,
    deleteArmedValue,
    saveContact,
    deleteContact,
    setUserSecurityPin,
    setUserDuressPin,
  }
})

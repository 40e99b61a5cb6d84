import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { withTimeout } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { isRecord } from '@/core/parseRecords'
import { tabStorage, readStored, readStoredJson, writeStored } from '@/core/storage'
import { apiSend } from '@/core/transport'
import { startAlarmSoundLoop, stopAlarmSound } from './alarmPlayer'
import { editableHubList } from './editableHubList'
import type { Alarm, AlarmRing } from './types'

const SNOOZE_TIMEOUT_MS = 5_000
const RINGING_KEY = 'yavo_ringing_alarm'
/**
 * After a reload, an alarm goes on ringing only if it began less than an hour ago. Otherwise the
 * morning's alarm would ring again when the browser restores the tab in the evening.
 */
const RESUME_LIMIT_MS = 3_600_000
/**
 * The storage key of the alarm that was dismissed last in this browser: its id, and when it was
 * dismissed. When this entry changes, the other tabs stop ringing.
 */
const DISMISSED_KEY = 'yavo_alarm_answered'

type AlarmFields = Omit<Alarm, 'id' | 'enabled'>

interface RingingState {
  alarm: AlarmRing
  since: number
}
const isRingingState = (value: unknown): value is RingingState | null =>
  isRecord(value) && isRecord(value.alarm) && typeof value.since === 'number'

/** True if the alarm was dismissed in another tab while this tab was closed. */
function isDismissed({ alarm, since }: RingingState) {
  const [id, at] = readStored(DISMISSED_KEY)?.split(' ') ?? []
  return id === alarm.alarmId && Number(at) >= since
}

/**
 * The alarms of the household. The hub decides when one rings, and reports it by an event; this
 * client then plays the sound.
 */
export const useAlarmsStore = defineStore('alarms', () => {
  const alarms = editableHubList<Alarm>(
    'alarms',
    { label: '', time: '', daysOfWeek: [], enabled: false },
    { enabled: true },
  )
  /**
   * The alarm that is ringing. It isn't cleared when the session ends: a sign-in that expires in
   * the morning must not silence the alarm.
   */
  const ringingAlarm = shallowRef<AlarmRing | null>(null)

  const createAlarm = (fields: AlarmFields) => alarms.create(fields)
  const updateAlarm = (id: string, fields: AlarmFields) =>
    alarms.change('PUT', id, apiPath`/alarms/${id}`, fields)
  const newAlarmCreator = (): ((fields: AlarmFields) => Promise<Alarm>) =>
    alarms.newCreator((id, fields) => updateAlarm(id, fields as AlarmFields))
  /**
   * Switches the alarm on or off. The hub can only toggle, so first read the current state: if
   * another user has already switched it, or the alarm switched itself off after ringing, no
   * request is needed.
   */
  async function toggleOnHub(id: string): Promise<Alarm> {
    const shownAlarm = alarms.get(id)
    const hubAlarm = await alarms.readNow(id)
    if (!shownAlarm || !hubAlarm || hubAlarm.enabled === shownAlarm.enabled)
      return alarms.change('PATCH', id, apiPath`/alarms/${id}/toggle`)
    alarms.update(id, () => hubAlarm)
    return hubAlarm
  }
  /**
   * The requests under way that switch an alarm on or off, by the alarm's id. A second press during
   * such a request sends nothing, because another request would toggle the alarm back.
   */
  const toggleRequests = new Map<string, Promise<Alarm>>()
  function toggleAlarm(id: string): Promise<Alarm> {
    const request =
      toggleRequests.get(id) ?? toggleOnHub(id).finally(() => toggleRequests.delete(id))
    toggleRequests.set(id, request)
    return request
  }
  const deleteAlarm = (id: string) => alarms.delete(id, apiPath`/alarms/${id}`)

  function ring(alarm: AlarmRing, since = Date.now()) {
    ringingAlarm.value = alarm
    writeStored(RINGING_KEY, JSON.stringify({ alarm, since }), tabStorage)
    startAlarmSoundLoop(alarm.sound).catch((reason) =>
      console.error('[AlarmsStore] Failed to sound the alarm:', reason),
    )
  }

  function stopRinging() {
    stopAlarmSound()
    ringingAlarm.value = null
    writeStored(RINGING_KEY, null, tabStorage)
  }

  /**
   * Stops the alarm in all tabs of this browser. Other devices go on ringing, because the hub isn't
   * informed.
   */
  function dismissAlarm() {
    const alarm = ringingAlarm.value
    stopRinging()
    if (alarm) writeStored(DISMISSED_KEY, `${alarm.alarmId} ${Date.now()}`)
  }

  /**
   * Stops the sound at once and requests the snooze. Throws if the hub refuses or doesn't respond
   * in time, because then the alarm won't ring again and the user has to know.
   */
  async function snoozeAlarm(alarmId: string): Promise<void> {
    dismissAlarm()
    const request = apiSend('PATCH', apiPath`/alarms/${alarmId}/snooze`)
    const answer = await withTimeout(SNOOZE_TIMEOUT_MS, request)
    if (answer === undefined) throw new Error("The hub isn't responding")
  }

  onHubEvent<AlarmRing>('alarm:ring', (alarm) => {
    ring(alarm)
    // The hub switches off an alarm that rings only once, but sends no event for that. So reload
    // the alarms.
    void alarms.reread()
  })

  globalThis.addEventListener?.('storage', ({ key, newValue }) => {
    const alarm = ringingAlarm.value
    if (alarm && key === DISMISSED_KEY && newValue?.startsWith(`${alarm.alarmId} `)) stopRinging()
  })

  // Go on ringing after a reload, because the hub sends the event only once.
  const storedRinging = readStoredJson(RINGING_KEY, isRingingState, null, tabStorage)
  if (
    storedRinging &&
    Date.now() - storedRinging.since < RESUME_LIMIT_MS &&
    !isDismissed(storedRinging)
  )
    ring(storedRinging.alarm, storedRinging.since)

  return {
    alarms: alarms.list,
    loading: alarms.loading,
    error: alarms.error,
    ringingAlarm,
    fetchAlarms: () => alarms.load(),
    reread: alarms.reread,
    readNow: alarms.readNow,
    createAlarm,
    newAlarmCreator,
    updateAlarm,
    toggleAlarm,
    deleteAlarm,
    ring,
    snoozeAlarm,
    dismissAlarm,
  }
})

import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { within } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { isRecord } from '@/core/hubList'
import { ofThisTab, readStored, readStoredJson, writeStored } from '@/core/storage'
import { apiSend } from '@/core/transport'
import { startAlarmSoundLoop, stopAlarmSound } from './alarmPlayer'
import { hubRecords } from './hubRecords'
import type { Alarm, AlarmRing } from './types'

const SNOOZE_ANSWER_MS = 5_000
const RINGING_KEY = 'yavo_ringing_alarm'
/** One that began to ring longer ago wakes nobody any more: a tab may be restored in the evening. */
const RINGS_ON_MS = 3_600_000
/** Names the alarm that was last answered in this browser, and when. */
const ANSWERED_KEY = 'yavo_alarm_answered'

type Fields = Omit<Alarm, 'id' | 'enabled'>

interface Ringing {
  alarm: AlarmRing
  since: number
}
const isRinging = (value: unknown): value is Ringing | null =>
  isRecord(value) && isRecord(value.alarm) && typeof value.since === 'number'

/** In another tab, while this one was closed. */
function isAnswered({ alarm, since }: Ringing) {
  const [id, at] = readStored(ANSWERED_KEY)?.split(' ') ?? []
  return id === alarm.alarmId && Number(at) >= since
}

/** The household's alarm clock. The hub decides when it rings; this client then makes the noise. */
export const useAlarmsStore = defineStore('alarms', () => {
  const alarms = hubRecords<Alarm>(
    'alarms',
    { label: '', time: '', daysOfWeek: [], enabled: false },
    { enabled: true },
  )
  /** Outlasts the session: whoever is signed out at seven in the morning still has to get up. */
  const ringingAlarm = shallowRef<AlarmRing | null>(null)

  const createAlarm = (fields: Fields) => alarms.create(fields)
  const updateAlarm = (id: string, fields: Fields) =>
    alarms.change('PUT', id, apiPath`/alarms/${id}`, fields)
  const alarmAddition = (): ((fields: Fields) => Promise<Alarm>) =>
    alarms.addition((id, fields) => updateAlarm(id, fields as Fields))
  /**
   * Asks for the opposite of what the switch shows. The hub only flips it, and somebody else, or the
   * alarm itself after it has rung, may have done so before: then there is nothing left to ask for.
   */
  async function flip(id: string): Promise<Alarm> {
    const shown = alarms.get(id)
    const now = await alarms.readNow(id)
    if (!shown || !now || now.enabled === shown.enabled)
      return alarms.change('PATCH', id, apiPath`/alarms/${id}/toggle`)
    alarms.update(id, () => now)
    return now
  }
  /** A second press before the answer would undo the first. */
  const toggling = new Map<string, Promise<Alarm>>()
  function toggleAlarm(id: string): Promise<Alarm> {
    const request = toggling.get(id) ?? flip(id).finally(() => toggling.delete(id))
    toggling.set(id, request)
    return request
  }
  const deleteAlarm = (id: string) => alarms.delete(id, apiPath`/alarms/${id}`)

  function ring(alarm: AlarmRing, since = Date.now()) {
    ringingAlarm.value = alarm
    writeStored(RINGING_KEY, JSON.stringify({ alarm, since }), ofThisTab)
    startAlarmSoundLoop(alarm.sound).catch((reason) =>
      console.error('[AlarmsStore] Failed to sound the alarm:', reason),
    )
  }

  function fallSilent() {
    stopAlarmSound()
    ringingAlarm.value = null
    writeStored(RINGING_KEY, null, ofThisTab)
  }

  /** Only this browser falls silent, with all its tabs: the hub isn't told. */
  function dismissAlarm() {
    const alarm = ringingAlarm.value
    fallSilent()
    if (alarm) writeStored(ANSWERED_KEY, `${alarm.alarmId} ${Date.now()}`)
  }

  /** Silent at once. A refusal, or no answer, is raised: nobody would be woken again. */
  async function snoozeAlarm(alarmId: string): Promise<void> {
    dismissAlarm()
    const request = apiSend('PATCH', apiPath`/alarms/${alarmId}/snooze`)
    const answer = await within(SNOOZE_ANSWER_MS, request)
    if (answer === undefined) throw new Error("The hub isn't responding")
  }

  onHubEvent<AlarmRing>('alarm:ring', (alarm) => {
    ring(alarm)
    // One that rings once is switched off by it, and no event tells.
    void alarms.reread()
  })

  globalThis.addEventListener?.('storage', ({ key, newValue }) => {
    const alarm = ringingAlarm.value
    if (alarm && key === ANSWERED_KEY && newValue?.startsWith(`${alarm.alarmId} `)) fallSilent()
  })

  // A page that is loaded anew rings on: the hub rings once, and only a person ends it.
  const before = readStoredJson(RINGING_KEY, isRinging, null, ofThisTab)
  if (before && Date.now() - before.since < RINGS_ON_MS && !isAnswered(before))
    ring(before.alarm, before.since)

  return {
    alarms: alarms.list,
    loading: alarms.loading,
    error: alarms.error,
    ringingAlarm,
    fetchAlarms: () => alarms.load(),
    reread: alarms.reread,
    readNow: alarms.readNow,
    createAlarm,
    alarmAddition,
    updateAlarm,
    toggleAlarm,
    deleteAlarm,
    ring,
    snoozeAlarm,
    dismissAlarm,
  }
})

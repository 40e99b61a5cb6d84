import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { playAlarmSoundOnce } from './alarmPlayer'
import { hubRecords } from './hubRecords'
import type { Reminder, ReminderDue } from './types'

const SHOWN_MS = 10_000

interface Filter {
  completed?: boolean
  upcoming?: boolean
}
type Fields = Pick<Reminder, 'title' | 'description' | 'remindAt' | 'recurrence' | 'sound'>

/** What the household wants to be reminded of. */
export const useRemindersStore = defineStore('reminders', () => {
  const {
    records: reminders,
    loading,
    error,
    ...list
  } = hubRecords<Reminder>('reminders', {
    title: '',
    remindAt: '',
    completed: false,
  })
  /** The one that has just fallen due. */
  const recentlyDue = shallowRef<ReminderDue | null>(null)

  /** Completed ones are added to what is there; anything else takes its place. */
  const fetchReminders = ({ completed, upcoming }: Filter = {}) =>
    list.load(
      withQuery('/reminders', { completed, upcoming: upcoming || null }),
      completed ? addTo : undefined,
    )
  function addTo(answer: Reminder[]) {
    const ids = new Set(answer.map(({ id }) => id))
    return [...reminders.value.filter(({ id }) => !ids.has(id)), ...answer]
  }

  const createReminder = (fields: Fields) =>
    list.create(fields, (reminder) => {
      reminders.value = [...reminders.value, reminder].sort(
        (one, other) => Date.parse(one.remindAt) - Date.parse(other.remindAt),
      )
    })
  const updateReminder = (id: string, fields: Fields) =>
    list.change('PUT', id, apiPath`/reminders/${id}`, fields)
  const completeReminder = (id: string) =>
    list.change('PATCH', id, apiPath`/reminders/${id}/complete`)
  const deleteReminder = (id: string) => list.delete(id, apiPath`/reminders/${id}`)

  function dismissDue() {
    recentlyDue.value = null
  }

  onHubEvent<ReminderDue>('reminder:due', (due) => {
    recentlyDue.value = due
    playAlarmSoundOnce(due.sound).catch((reason) =>
      console.error('[RemindersStore] Failed to sound the reminder:', reason),
    )
    const reminder = list.find(due.reminderId)
    if (reminder) reminder.completed = true
    setTimeout(() => {
      if (recentlyDue.value === due) dismissDue()
    }, SHOWN_MS)
  })
  onSessionEnd(dismissDue)

  return {
    reminders,
    loading,
    error,
    recentlyDue,
    fetchReminders,
    reread: list.reread,
    readNow: list.readNow,
    createReminder,
    updateReminder,
    completeReminder,
    deleteReminder,
    dismissDue,
  }
})

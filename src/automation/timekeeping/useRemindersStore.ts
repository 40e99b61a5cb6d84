/*
 * Keeps the list of reminders in step with the hub and announces the ones that become due.
 * Requests go through `editableHubList`, which also holds the loading and error state. A
 * `reminder:due` event shows the reminder, plays its sound once and refreshes the list, so a due
 * reminder is handled without the user's action.
 */
import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { playAlarmSoundOnce } from './alarmPlayer'
import { editableHubList } from './editableHubList'
import type { Reminder, ReminderDue } from './types'

const SHOWN_MS = 10_000

interface Filter {
  completed?: boolean
  upcoming?: boolean
}
type ReminderFields = Pick<Reminder, 'title' | 'description' | 'remindAt' | 'recurrence' | 'sound'>

export const useRemindersStore = defineStore('reminders', () => {
  // The last argument keeps the list in order of time. Comparing parsed dates rather than text
  // matters with offsets: 09:00+02:00 comes before 08:00Z.
  const reminders = editableHubList<Reminder>(
    'reminders',
    { title: '', remindAt: '', completed: false },
    { completed: false },
    (reminder, others) =>
      [...others, reminder].sort(
        (one, other) => Date.parse(one.remindAt) - Date.parse(other.remindAt),
      ),
  )
  /** The reminder that has just become due. It is shown for ten seconds. */
  const recentlyDue = shallowRef<ReminderDue | null>(null)

  /**
   * Loads reminders. If `completed` is true, the loaded reminders are added to the list. Otherwise
   * they replace the list.
   */
  const fetchReminders = ({ completed, upcoming }: Filter = {}) =>
    reminders.load(async () => {
      // An `upcoming` of false is passed as null, like a missing one, but a `completed` of false
      // is passed on as false.
      const path = withQuery('/reminders', { completed, upcoming: upcoming || null })
      const answer = await reminders.read(path)
      if (!completed) return answer
      const ids = new Set(answer.map(({ id }) => id))
      // The loaded copy wins over the one in the list: a, b plus a response of b, c gives a, b, c
      // with the new b. Without the filter, b would appear twice.
      return [...reminders.list.value.filter(({ id }) => !ids.has(id)), ...answer]
    })

  const createReminder = (fields: ReminderFields) => reminders.create(fields)
  const updateReminder = (id: string, fields: ReminderFields) =>
    reminders.change('PUT', id, apiPath`/reminders/${id}`, fields)
  const newReminderCreator = (): ((fields: ReminderFields) => Promise<Reminder>) =>
    reminders.newCreator((id, fields) => updateReminder(id, fields as ReminderFields))
  const completeReminder = (id: string) =>
    reminders.change('PATCH', id, apiPath`/reminders/${id}/complete`)
  const deleteReminder = (id: string) => reminders.delete(id, apiPath`/reminders/${id}`)

  function dismissDue() {
    recentlyDue.value = null
  }

  onHubEvent<ReminderDue>('reminder:due', (due) => {
    recentlyDue.value = due
    playAlarmSoundOnce(due.sound).catch((reason) =>
      console.error('[RemindersStore] Failed to sound the reminder:', reason),
    )
    // Reload, because only the hub knows when a repeated reminder is due next.
    void reminders.reread()
    // A reminder without a recurrence is done once it is due, so it is marked here without waiting
    // for the reload. A repeated one stays open for its next date.
    reminders.update(due.reminderId, (reminder) =>
      reminder.recurrence ? reminder : { ...reminder, completed: true },
    )
    setTimeout(() => {
      // Compare the object, because a newer reminder may have taken its place. If one is due at 0
      // s and another at 4 s, the first timeout leaves the second on screen until 14 s.
      if (recentlyDue.value === due) dismissDue()
    }, SHOWN_MS)
  })
  onSessionEnd(dismissDue)

  return {
    reminders: reminders.list,
    loading: reminders.loading,
    error: reminders.error,
    recentlyDue,
    fetchReminders,
    reread: reminders.reread,
    readNow: reminders.readNow,
    createReminder,
    newReminderCreator,
    updateReminder,
    completeReminder,
    deleteReminder,
    dismissDue,
  }
})

import { computed } from 'vue'
import { useAlarmsStore } from '@/automation/timekeeping/useAlarmsStore'
import { useRemindersStore } from '@/automation/timekeeping/useRemindersStore'
import { useTimersStore } from '@/automation/timekeeping/useTimersStore'
import type { Person } from '@/organiser/people/types'
import { usePeopleStore } from '@/organiser/people/usePeopleStore'
import { useNotificationsStore } from './notifications/useNotificationsStore'
import { useHasHome } from './useHasHome'

/**
 * Chats, alarms, timers and reminders, as the menu, the top bar and the user drawer show them. The
 * data comes from the stores of those features.
 */
export function useHousehold() {
  const people = usePeopleStore()
  const alarms = useAlarmsStore()
  const timers = useTimersStore()
  const reminders = useRemindersStore()
  const hasHome = useHasHome()

  return {
    unreadMessages: computed(() => people.unreadTotal),
    myStatus: computed(() => people.myStatus),
    setMyStatus: (status: Person['status']) => people.setMyStatus(status),

    enabledAlarms: computed(() => alarms.alarms.filter(({ enabled }) => enabled).length),
    /** The label of the alarm that is ringing. */
    ringingAlarm: computed(() => alarms.ringingAlarm?.label ?? null),
    runningTimers: computed(
      () => timers.timers.filter(({ status }) => status === 'running').length,
    ),
    upcomingReminders: computed(
      () =>
        reminders.reminders.filter(
          ({ completed, remindAt }) => !completed && Date.parse(remindAt) > Date.now(),
        ).length,
    ),
    /** The title of a reminder that has just become due. */
    dueReminder: computed(() => reminders.recentlyDue?.title ?? null),

    /**
     * Loads what may have changed without a live event: alarms, timers and reminders set by other
     * users, and notifications read on another device. Called whenever the user drawer opens, and
     * regularly while it is open.
     */
    load() {
      if (!hasHome.value) return
      if (people.people.length === 0) void people.fetchPeople()
      if (people.conversations.length === 0) void people.fetchConversations()
      void (alarms.alarms.length > 0 ? alarms.reread() : alarms.fetchAlarms())
      void (timers.timers.length > 0 ? timers.reread() : timers.fetchTimers())
      void (reminders.reminders.length > 0 ? reminders.reread() : reminders.fetchReminders())
      void useNotificationsStore().updateUnreadCount()
    },
  }
}

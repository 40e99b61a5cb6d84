import { computed } from 'vue'
import { useAlarmsStore } from '@/automation/timekeeping/useAlarmsStore'
import { useRemindersStore } from '@/automation/timekeeping/useRemindersStore'
import { useTimersStore } from '@/automation/timekeeping/useTimersStore'
import type { Person } from '@/organiser/people/types'
import { usePeopleStore } from '@/organiser/people/usePeopleStore'
import { useNotificationsStore } from './notifications/useNotificationsStore'
import { useHasHome } from './useHasHome'

/**
 * What the frame shows of the household: chats, alarms, timers, reminders. Each comes from the
 * store of its own feature; menu, top bar and user drawer read it here.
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
    /** The label of the alarm that rings at this moment. */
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
    /** The title of a reminder that has just fallen due. */
    dueReminder: computed(() => reminders.recentlyDue?.title ?? null),

    /**
     * Asked each time the user drawer opens, and while it stays open. Of chats events tell; of alarms,
     * timers and reminders that others set, and of what was read elsewhere, nothing does.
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

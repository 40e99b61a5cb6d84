import { computed } from 'vue'
import type { Person } from '@/organiser/people/types'
import { usePeopleStore } from '@/organiser/people/usePeopleStore'

/**
 * What the frame shows of the household: chats, alarms, timers, reminders. Each comes from the
 * store of its own feature; menu, top bar and user drawer read it here.
 */
export function useHousehold() {
  const people = usePeopleStore()

  return {
    unreadMessages: computed(() => people.unreadTotal),
    myStatus: computed(() => people.myStatus),
    setMyStatus: (status: Person['status']) => people.setMyStatus(status),

    enabledAlarms: computed(() => 0),
    /** The label of the alarm that rings at this moment. */
    ringingAlarm: computed<string | null>(() => null),
    runningTimers: computed(() => 0),
    upcomingReminders: computed(() => 0),
    /** The title of a reminder that has just fallen due. */
    dueReminder: computed<string | null>(() => null),

    /** Asked each time the user drawer opens; reads only what isn't there yet. */
    load() {
      if (people.people.length === 0) void people.fetchPeople()
      if (people.conversations.length === 0) void people.fetchConversations()
    },
  }
}

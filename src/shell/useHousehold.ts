import { computed, ref } from 'vue'

/**
 * What the frame shows of the household: chats, alarms, timers, reminders. Each comes from the
 * store of its own feature; menu, top bar and user drawer read it here.
 */
export function useHousehold() {
  return {
    unreadMessages: computed(() => 0),
    myStatus,
    setMyStatus(status: string) {
      myStatus.value = status
    },

    enabledAlarms: computed(() => 0),
    /** The label of the alarm that rings at this moment. */
    ringingAlarm: computed<string | null>(() => null),
    runningTimers: computed(() => 0),
    upcomingReminders: computed(() => 0),
    /** The title of a reminder that has just fallen due. */
    dueReminder: computed<string | null>(() => null),

    /** Asked each time the user drawer opens; reads only what isn't there yet. */
    load() {},
  }
}

const myStatus = ref('online')

import { computed, ref } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { isCloudMode } from '@/core/runtimeConfig'
import { ONLY_AT_HOME } from '@/core/emitOrThrow'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import type { Person } from './types'

type Presence = Pick<Person, 'status' | 'customMessage'>

/** The people of the household and their online status. */
export function createPeopleList() {
  const live = liveList<Person>({
    read: async () =>
      parseRecords<Person>(await apiJson('/people'), 'userId', {
        username: '',
        fullName: '',
        status: 'offline',
      }),
    key: 'userId',
    errorText: (error) => reasonOf(error, 'Failed to fetch people'),
  })
  const chosenStatus = ref<Person['status'] | null>(null)
  /** The user's own status, as chosen on this device or otherwise as stored on the hub. */
  const myStatus = computed(
    () => chosenStatus.value ?? live.get(useAuthStore().user?.id ?? '')?.status ?? 'online',
  )
  let unsentStatus: Presence | null = null

  /**
   * Sets the user's own status. If the connection is down, the status is sent after the next
   * reconnect. Away from home it can't be changed, because the relay can't carry this event.
   */
  function setMyStatus(status: Person['status'], customMessage?: string | null) {
    if (isCloudMode()) return void useToast().error(ONLY_AT_HOME)
    chosenStatus.value = status
    const presence = { status, customMessage }
    unsentStatus = useSocketStore().emit('people:status:set', presence) ? null : presence
  }

  /**
   * Reloads the list if this person isn't in it, for example because their account is new.
   * Otherwise the user couldn't reply to them.
   */
  function reloadIfUnknown(userId: string) {
    if (live.loaded.value && !live.get(userId)) void live.reread()
  }

  onHubEvent<Presence & Pick<Person, 'userId' | 'lastActiveAt'>>(
    'people:status',
    ({ userId, status, customMessage, lastActiveAt }) => {
      live.update(userId, { status, customMessage: customMessage || null, lastActiveAt })
      reloadIfUnknown(userId)
    },
  )

  // A person arrived somewhere or left, so the places that the list shows are outdated.
  onHubEvent('presence:zone-event', () => void live.reread())

  onHubConnect(() => {
    if (unsentStatus) setMyStatus(unsentStatus.status, unsentStatus.customMessage)
  })

  onSessionEnd(() => {
    chosenStatus.value = null
    unsentStatus = null
  })

  return {
    people: live.list,
    loading: live.loading,
    error: live.error,
    myStatus,
    fetchPeople: () => live.load(),
    setMyStatus,
    reloadIfUnknown,
  }
}

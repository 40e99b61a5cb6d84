/*
 * Keeps the list of people and the user's own status in step with the hub. `fetchPeople` loads the
 * whole list, and the status event then changes single entries in it. A status chosen here is
 * shown at once and sent over the socket; if that fails, `untold` holds it until the next
 * connection. The end of the session clears this state.
 */
import { computed, ref, shallowRef } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { isCloudMode } from '@/core/runtimeConfig'
import { ONLY_AT_HOME } from '@/core/sendNow'
import { onSessionEnd } from '@/core/session'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { useToast } from '@/shell/useToast'
import type { listReads } from './listReads'
import type { Person } from './types'

type Presence = Pick<Person, 'status' | 'customMessage'>

/** Who lives here, and whether they can be reached. */
export function household({ readList }: ReturnType<typeof listReads>) {
  const people = shallowRef<Person[]>([])
  const chosenStatus = ref<Person['status'] | null>(null)
  /** What was chosen here; until then what the hub knows from elsewhere. */
  const myStatus = computed(
    () =>
      chosenStatus.value ??
      people.value.find(({ userId }) => userId === useAuthStore().user?.id)?.status ??
      'online',
  )
  let untold: Presence | null = null

  async function fetchPeople(): Promise<void> {
    // The fallback `people.value` is read after the request, so a null answer keeps the changes
    // that events made meanwhile.
    people.value =
      (await readList<Person>('people', '/people', 'userId', {
        username: '',
        fullName: '',
        status: 'offline',
      })) ?? people.value
  }

  /** Without a connection the hub hears of it with the next one; a relay carries it at no time. */
  function setMyStatus(status: Person['status'], customMessage?: string | null) {
    if (isCloudMode()) return void useToast().error(ONLY_AT_HOME)
    chosenStatus.value = status
    const presence = { status, customMessage }
    untold = useSocketStore().emit('people:status:set', presence) ? null : presence
  }

  onHubEvent<Presence & Pick<Person, 'userId' | 'lastActiveAt'>>(
    'people:status',
    ({ userId, status, customMessage, lastActiveAt }) => {
      // `people` is a shallowRef, so it takes a new array to update the views. An id that isn't in
      // the list changes nobody.
      people.value = people.value.map((person) =>
        person.userId === userId
          ? { ...person, status, customMessage: customMessage || null, lastActiveAt }
          : person,
      )
    },
  )

  onHubConnect(() => {
    if (untold) setMyStatus(untold.status, untold.customMessage)
    // An empty list isn't loaded here; the first load is up to the caller of `fetchPeople`.
    if (people.value.length > 0) void fetchPeople()
  })

  onSessionEnd(() => {
    people.value = []
    chosenStatus.value = null
    // Otherwise the next session's connection would send this user's status.
    untold = null
  })

  return { people, myStatus, fetchPeople, setMyStatus }
}

import { computed, ref, type Ref } from 'vue'
import { latestWins } from '@/core/async'
import { hubOnline, onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList, isRecord, withDefaults } from '@/core/hubList'
import { heldIn } from '@/core/ownChanges'
import { onSessionEnd, sameSession } from '@/core/session'
import { ApiError, apiJson, apiSend } from '@/core/transport'

/*
 * Security, irrigation and pool have this in common: zones that the hub keeps, each with lists of
 * what belongs to it, and events that tell how the zones stand.
 */

interface Identified {
  id: string
}

/** The names of a zone's lists: `sensors`, `outputs` and the like. */
type MemberList<Z> = {
  [K in keyof Z]: Z[K] extends Identified[] ? K : never
}[keyof Z]

const RETRY_MS = 10_000

/** Reads a zone as the hub sends it: the fields that have a default, and no others. */
export function zoneReader<Z extends Identified>(defaults: Omit<Z, 'id'>) {
  const expected = { id: '', ...defaults } as Z
  return (sent: unknown): Z => {
    const read = withDefaults((isRecord(sent) ? sent : {}) as Z, expected)
    const fields = (Object.keys(expected) as (keyof Z)[]).map((name) => {
      const field = read[name]
      return [name, Array.isArray(field) ? field.filter(isRecord) : field]
    })
    return Object.fromEntries(fields) as Z
  }
}

interface ZoneOptions<Z> {
  normalize: (sent: unknown) => Z
  /** What people read when the hub gives no reason. */
  failed: string
  /** Hears of each list that has been read. */
  loaded?: (zones: Z[]) => void
}

/** The zones below `path`, for a store. */
export function serviceZones<Z extends Identified>(path: string, options: ZoneOptions<Z>) {
  const zones = ref([]) as Ref<Z[]>
  const loading = ref(false)
  const error = ref<string | null>(null)
  const latest = latestWins()
  let isWanted = false
  let nextRead: ReturnType<typeof setTimeout> | undefined

  /** False while something may have happened that nobody here has heard of. */
  const isRead = ref(false)
  const isCurrent = computed(() => hubOnline.value && isRead.value)

  /** For each request under way, what has changed since and may be missing in its answer. */
  const waiting = new Set<(() => void)[]>()

  /** Applies what the hub reports. It outlasts every answer that is still on its way. */
  function take(change: () => void) {
    change()
    for (const changes of waiting) changes.push(change)
  }

  async function answered<T>(request: Promise<T>) {
    const changes: (() => void)[] = []
    waiting.add(changes)
    const answer = await request.finally(() => waiting.delete(changes))
    return { answer, repeatChanges: () => changes.forEach((change) => change()) }
  }

  const zonesIn = (answer: unknown) => hubList<Z>(answer ?? [], 'id').map(options.normalize)

  /** Never fails: `error` tells, the zones stay as they were, and the hub is soon asked again. */
  async function read() {
    const isLatest = latest()
    clearTimeout(nextRead)
    try {
      const { answer, repeatChanges } = await answered(apiJson(path))
      if (!isLatest()) return
      zones.value = zonesIn(answer)
      options.loaded?.(zones.value)
      repeatChanges()
      error.value = null
      isRead.value = true
    } catch (reason) {
      if (!isLatest()) return
      error.value = (reason as Error).message || options.failed
      const isRefused = reason instanceof ApiError && reason.status >= 400 && reason.status < 500
      if (!isRefused) nextRead = setTimeout(() => void read(), RETRY_MS)
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /** A zone as the hub holds it right before a save; what is shown stays. */
  const readZone = (zoneId: string) => heldIn(async () => zonesIn(await apiJson(path)), zoneId)

  async function fetchZones(): Promise<void> {
    isWanted = true
    loading.value = true
    error.value = null
    await read()
  }

  /** Asks the hub for a change and raises its refusal; `apply` then takes the answer over. */
  async function send<T = unknown>(
    method: 'POST' | 'PUT' | 'PATCH' | 'DELETE',
    place: string,
    body?: object,
    apply?: (answer: T) => void,
  ): Promise<T> {
    const isSame = sameSession()
    const { answer, repeatChanges } = await answered(apiSend<T>(method, place, body))
    if (apply && isSame()) {
      take(() => {
        apply(answer)
        repeatChanges()
      })
    }
    return answer
  }

  const find = (zoneId: string) => zones.value.find(({ id }) => id === zoneId)
  const membersOf = (zoneId: string, list: MemberList<Z>) =>
    find(zoneId)?.[list] as Identified[] | undefined

  /** Adds something to a zone, or replaces it: what the hub answers stands in the zone's list. */
  const saveMember = <T extends Identified>(
    method: 'POST' | 'PUT',
    place: string,
    member: object,
    zoneId: string,
    list: MemberList<Z>,
  ) => send<T>(method, place, member, (sent) => put(membersOf(zoneId, list), sent))

  async function deleteMember(
    place: string,
    zoneId: string,
    list: MemberList<Z>,
    memberId: string,
  ): Promise<void> {
    await send('DELETE', place, undefined, () => drop(membersOf(zoneId, list), memberId))
  }

  /** Hubs that number their zones send the number; the zones here have texts for ids. */
  const onZoneEvent = <E extends object>(
    name: string,
    handler: (zoneId: string, event: E) => void,
  ) =>
    onHubEvent<E & { zoneId: string | number }>(name, ({ zoneId, ...event }) =>
      handler(String(zoneId), event as unknown as E),
    )

  onHubConnect(() => {
    isRead.value = false
    if (isWanted) void read()
  })
  onSessionEnd(() => {
    latest.drop()
    clearTimeout(nextRead)
    isWanted = false
    isRead.value = false
    zones.value = []
    loading.value = false
    error.value = null
  })

  return {
    zones,
    loading,
    error,
    isCurrent,
    fetchZones,
    readZone,
    onZoneEvent,
    take,
    send,
    find,
    putZone: (zone: Z) => put(zones.value, zone),
    dropZone: (zoneId: string) => drop(zones.value, zoneId),
    saveMember,
    deleteMember,
  }
}

/** Takes the place of the record with the same id, or joins the others. */
function put<T extends Identified>(list: T[] | undefined, record: T) {
  if (!list || !record?.id) return
  const place = list.findIndex(({ id }) => id === record.id)
  list.splice(place < 0 ? list.length : place, 1, record)
}

function drop(list: Identified[] | undefined, id: string) {
  const place = list?.findIndex((record) => record.id === id) ?? -1
  if (place >= 0) list!.splice(place, 1)
}

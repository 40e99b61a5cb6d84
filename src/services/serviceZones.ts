import { apiPath } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords, isRecord, fillDefaults } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { readFromList } from '@/core/mergeOwnChanges'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'

/*
 * What the stores for security, irrigation and pool have in common: zones on the hub, the lists of
 * members in each zone (sensors, outputs and so on), and events that report a zone's state.
 */

interface Identified {
  id: string
}

/**
 * The names of those fields of a zone that are lists of members, such as `sensors` or `outputs`.
 */
export type MemberList<Z> = {
  [K in keyof Z]: Z[K] extends Identified[] ? K : never
}[keyof Z]

/**
 * Returns a function that normalizes a zone from the hub. It keeps only the fields in `defaults`,
 * and fills in those that are missing.
 */
export function zoneNormalizer<Z extends Identified>(defaults: Omit<Z, 'id'>) {
  const expected = { id: '', ...defaults } as Z
  return (sent: unknown): Z => {
    const completeZone = fillDefaults((isRecord(sent) ? sent : {}) as Z, expected)
    const fields = (Object.keys(expected) as (keyof Z)[]).map((name) => {
      const field = completeZone[name]
      return [name, Array.isArray(field) ? field.filter(isRecord) : field]
    })
    return Object.fromEntries(fields) as Z
  }
}

interface ZoneOptions<Z> {
  normalize: (sent: unknown) => Z
  /** The error text if the hub gives no reason. */
  errorText: string
  /** Called each time the list has been loaded. */
  onLoaded?: (zones: Z[]) => void
}

/**
 * The common part of the stores: loads and changes the zones below `path`, and keeps them up to
 * date.
 */
export function serviceZones<Z extends Identified>(path: string, options: ZoneOptions<Z>) {
  const read = async () => parseRecords<Z>((await apiJson(path)) ?? [], 'id').map(options.normalize)

  const zones = liveList<Z>({
    read,
    errorText: (error) => reasonOf(error, options.errorText),
    onLoaded: options.onLoaded,
  })

  /**
   * The ids of zones that were in an event but not in the list. For each id, the list is loaded
   * again only once: if the user isn't allowed to see the zone, the list will never contain it.
   */
  const unknownIds = new Set<string>()

  const zonePath = (zoneId: string) => path + apiPath`/${zoneId}`

  async function createZone(fields: object): Promise<Z> {
    const take = (sent: unknown) => zones.add(sent ? options.normalize(sent) : null)
    return options.normalize(await zones.send(apiSend('POST', path, fields), take))
  }
  async function updateZone(zoneId: string, fields: object): Promise<Z> {
    const take = (sent: unknown) =>
      zones.update(zoneId, (zone) => (sent ? options.normalize(sent) : zone))
    return options.normalize(await zones.send(apiSend('PUT', zonePath(zoneId), fields), take))
  }
  async function deleteZone(zoneId: string): Promise<void> {
    await zones.send(apiDelete(zonePath(zoneId)), () => zones.remove(zoneId))
  }

  /**
   * Sends a request that changes a list of members. `change` returns the new list, from the old one
   * and the hub's response.
   */
  const sendMember = <T>(
    request: Promise<T>,
    zoneId: string,
    list: MemberList<Z>,
    change: (members: Identified[], sent: T) => Identified[],
  ) =>
    zones.send(request, (sent) =>
      zones.update(zoneId, (zone) => ({
        ...zone,
        [list]: change(zone[list] as Identified[], sent),
      })),
    )

  /** Adds a member to a zone. If the list already has one with the same id, it is replaced. */
  const saveMember = <T extends Identified>(
    method: 'POST' | 'PUT',
    memberPath: string,
    member: object,
    zoneId: string,
    list: MemberList<Z>,
  ) => sendMember(apiSend<T>(method, memberPath, member), zoneId, list, withMember)

  /** Changes a member. Only the fields in the hub's response are overwritten. */
  const changeMember = <T extends Identified>(
    method: 'PUT' | 'PATCH',
    memberPath: string,
    changes: object,
    zoneId: string,
    list: MemberList<Z>,
    memberId: string,
  ) =>
    sendMember(apiSend<T>(method, memberPath, changes), zoneId, list, (members, sent) =>
      members.map((member) => (member.id === memberId ? { ...member, ...sent } : member)),
    )

  async function deleteMember(
    memberPath: string,
    zoneId: string,
    list: MemberList<Z>,
    memberId: string,
  ): Promise<void> {
    await sendMember(apiDelete(memberPath), zoneId, list, (members) =>
      members.filter(({ id }) => id !== memberId),
    )
  }

  /**
   * Listens for an event about a zone. Some hubs send zone ids as numbers; the handler always gets
   * a string.
   */
  const onZoneEvent = <E extends object>(
    name: string,
    handler: (zoneId: string, event: E) => void,
  ) =>
    onHubEvent<E & { zoneId: string | number }>(name, ({ zoneId, ...event }) => {
      const id = String(zoneId)
      if (!zones.get(id) && !unknownIds.has(id)) {
        unknownIds.add(id)
        void zones.reread()
      }
      // Call `handler` after `reread`, not before it. `liveList` repeats the changes that were made
      // while it was loading, so an event about a zone that isn't in the list yet still takes
      // effect once the zone has loaded.
      handler(id, event as unknown as E)
    })

  return {
    ...zones,
    /**
     * Loads the zones without changing the list on the screen. Forms use it to get the stored state
     * right before they save.
     */
    readZones: read,
    readZone: (zoneId: string) => readFromList(read, zoneId),
    createZone,
    updateZone,
    deleteZone,
    saveMember,
    changeMember,
    deleteMember,
    onZoneEvent,
  }
}

/** Replaces the member with the same id, or adds it to the end. */
function withMember(members: Identified[], sent: Identified): Identified[] {
  if (!sent?.id) return members
  const isKnown = members.some(({ id }) => id === sent.id)
  return isKnown ? members.map((one) => (one.id === sent.id ? sent : one)) : [...members, sent]
}

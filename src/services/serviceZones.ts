import { apiPath } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { hubList, isRecord, withDefaults } from '@/core/hubList'
import { liveList } from '@/core/liveList'
import { heldIn } from '@/core/ownChanges'
import { apiJson, apiSend } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'

/*
 * Security, irrigation and pool have this in common: zones that the hub keeps, each with lists of
 * what belongs to it, and events that tell how the zones stand.
 */

interface Identified {
  id: string
}

/** The names of a zone's lists: `sensors`, `outputs` and the like. */
export type MemberList<Z> = {
  [K in keyof Z]: Z[K] extends Identified[] ? K : never
}[keyof Z]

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
  const read = async () => hubList<Z>((await apiJson(path)) ?? [], 'id').map(options.normalize)

  const zones = liveList<Z>({
    read,
    reason: (error) => reasonOf(error, options.failed),
    onRead: options.loaded,
  })

  /** Ids that events named and the list lacked: each is asked for once, and may be for others' eyes. */
  const missed = new Set<string>()

  const zonePath = (zoneId: string) => path + apiPath`/${zoneId}`

  async function createZone(fields: object): Promise<Z> {
    const take = (sent: unknown) => zones.add(options.normalize(sent))
    return options.normalize(await zones.send(apiSend('POST', path, fields), take))
  }
  async function updateZone(zoneId: string, fields: object): Promise<Z> {
    const take = (sent: unknown) => zones.update(zoneId, () => options.normalize(sent))
    return options.normalize(await zones.send(apiSend('PUT', zonePath(zoneId), fields), take))
  }
  async function deleteZone(zoneId: string): Promise<void> {
    await zones.send(apiSend('DELETE', zonePath(zoneId)), () => zones.remove(zoneId))
  }

  /** Changes what belongs to a zone: `change` answers that list of the zone, by what the hub has sent. */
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

  /** Adds something to a zone, or replaces it. */
  const saveMember = <T extends Identified>(
    method: 'POST' | 'PUT',
    place: string,
    member: object,
    zoneId: string,
    list: MemberList<Z>,
  ) => sendMember(apiSend<T>(method, place, member), zoneId, list, withMember)

  /** Changes the fields that the hub answers. */
  const changeMember = <T extends Identified>(
    method: 'PUT' | 'PATCH',
    place: string,
    changes: object,
    zoneId: string,
    list: MemberList<Z>,
    memberId: string,
  ) =>
    sendMember(apiSend<T>(method, place, changes), zoneId, list, (members, sent) =>
      members.map((member) => (member.id === memberId ? { ...member, ...sent } : member)),
    )

  async function deleteMember(
    place: string,
    zoneId: string,
    list: MemberList<Z>,
    memberId: string,
  ): Promise<void> {
    await sendMember(apiSend('DELETE', place), zoneId, list, (members) =>
      members.filter(({ id }) => id !== memberId),
    )
  }

  /** Hubs that number their zones send the number; the zones here have texts for ids. */
  const onZoneEvent = <E extends object>(
    name: string,
    handler: (zoneId: string, event: E) => void,
  ) =>
    onHubEvent<E & { zoneId: string | number }>(name, ({ zoneId, ...event }) => {
      const id = String(zoneId)
      if (!zones.get(id) && !missed.has(id)) {
        missed.add(id)
        void zones.reread()
      }
      // After that: what it tells is newer than the answer may be.
      handler(id, event as unknown as E)
    })

  return {
    ...zones,
    /** What the hub holds right before a save; what is shown stays. */
    readZones: read,
    readZone: (zoneId: string) => heldIn(read, zoneId),
    createZone,
    updateZone,
    deleteZone,
    saveMember,
    changeMember,
    deleteMember,
    onZoneEvent,
  }
}

/** A member takes the place of the one with the same id, or joins the others. */
function withMember(members: Identified[], sent: Identified): Identified[] {
  if (!sent?.id) return members
  const isKnown = members.some(({ id }) => id === sent.id)
  return isKnown ? members.map((one) => (one.id === sent.id ? sent : one)) : [...members, sent]
}

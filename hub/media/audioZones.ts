/*
 * Registers the HTTP routes for audio zones and keeps the zones, with their queues and members, in
 * one array inside the `audioZones` closure. Whatever alters playback ends in `change`, which
 * fixes the current position, applies the new values and sends the state out. Edits of a queue go
 * through `changeQueue`, which calls `change` and then announces the queue as well. A timer
 * compares the position of each playing zone with the duration of its current entry and moves on
 * through `playNext`.
 */
import { randomUUID } from 'node:crypto'
import type {
  AudioZone,
  AudioZoneMember,
  AudioZoneState,
  QueueEntry,
  RepeatMode,
} from '@/media/zones/types'
import { allow, bodyOf, find, HubError, numberIn, textOf, type RequestContext } from '../http'
import type { Hub } from '../hub'
import type { LibraryEntry } from './library'

/**
 * A zone and its playback. `positionMs` is the position at the timestamp `since`. So the current
 * position of a playing zone is `positionMs + Date.now() - since`.
 */
interface RunningZone extends Omit<AudioZone, 'playback'> {
  state: AudioZoneState['state']
  positionMs: number
  /**
   * Milliseconds since the epoch. It counts only while the state is PLAYING, so 0 will do for a
   * new zone.
   */
  since: number
  volume: number
  queue: QueueEntry[]
  /**
   * Index into `queue`. A stop leaves it as it is, so a later play starts the same entry again.
   */
  currentIndex: number
  shuffleEnabled: boolean
  repeatMode: RepeatMode
}

/**
 * Typed as `unknown[]` so that `includes` accepts a raw value from a request body, while
 * `satisfies` still checks the literals against `RepeatMode`.
 */
const modes: unknown[] = ['none', 'all', 'one'] satisfies RepeatMode[]

/**
 * Audio zones: groups of wall panels and apps that play the same music. Each zone has a queue and
 * plays its next entry by itself.
 */
export function audioZones(hub: Hub, library: LibraryEntry[]) {
  const { api, home, emit } = hub
  // Each entry gets its own id, so the same song can stand in a queue twice and either of them can
  // be removed.
  const queueEntry = (mediaItem: QueueEntry['mediaItem']): QueueEntry => ({
    id: randomUUID(),
    mediaItem,
  })
  const itemOf = (id: unknown) => {
    const libraryEntry = library.find(({ item }) => item.id === id)
    if (!libraryEntry) throw new HubError(404, 'Item not found')
    return libraryEntry.item
  }
  // `volume` follows the spread and so replaces the 60 that `zoneMember` sets.
  const panelMember = (panelId: string, volume: number) => ({
    ...zoneMember({ panelId }, find(home.panels, panelId, 'Panel').name),
    volume,
  })

  const downstairs = zone('downstairs', 'Downstairs', 'cottage')
  downstairs.members = [panelMember('kitchen-panel', 70), panelMember('hall-panel', 45)]
  const outside = zone('garden', 'Garden', 'deck')
  outside.members = [
    panelMember('terrace-panel', 80),
    zoneMember({ appDeviceId: 'annas-phone' }, 'Anna’s iPhone'),
  ]
  downstairs.queue = library.slice(0, 5).map(({ item }) => queueEntry(item))
  const zones = [downstairs, outside]

  // This must stay a function declaration: the two zones above are built before execution gets
  // here.
  function zone(id: string, name: string, icon: string | null): RunningZone {
    return {
      id,
      name,
      icon,
      members: [],
      state: 'IDLE',
      positionMs: 0,
      since: 0,
      volume: 60,
      queue: [],
      currentIndex: 0,
      shuffleEnabled: false,
      repeatMode: 'none',
    }
  }

  function positionOf({ state, positionMs, since }: RunningZone) {
    return state === 'PLAYING' ? positionMs + Date.now() - since : positionMs
  }

  // `members` and `queue` are the zone's own arrays, not copies. An edit replaces `queue` but
  // changes `members` in place. An idle zone reports no current item, although its index is kept.
  function stateOf(zone: RunningZone): AudioZoneState {
    const { id, state, volume, queue, currentIndex, shuffleEnabled, repeatMode, members } = zone
    return {
      zoneId: id,
      state,
      volume,
      members,
      positionMs: positionOf(zone),
      currentItem: state === 'IDLE' ? null : queue[currentIndex]?.mediaItem,
      queue: { items: queue, currentIndex, shuffleEnabled, repeatMode },
    }
  }

  const toResponse = (zone: RunningZone): AudioZone => {
    const { id, name, icon, members } = zone
    return { id, name, icon, members, playback: stateOf(zone) }
  }

  // Playback fields of a zone should change only here, because the position has to be settled
  // before the state or the timestamp changes. For example, a zone with `positionMs` 2000 that has
  // played for 5000 ms since `since` is paused with `positionMs` 7000.
  function change(zone: RunningZone, changes: Partial<RunningZone>) {
    // `positionOf` is evaluated before anything is assigned, so it still sees the old state and
    // timestamp. `changes` comes last, so a position given by the caller wins over the computed
    // one.
    Object.assign(zone, { positionMs: positionOf(zone), since: Date.now() }, changes)
    const state = stateOf(zone)
    emit('audio:zone:state', state)
    hub.internalEvents.emit('zone', state)
  }

  const playAt = (zone: RunningZone, currentIndex: number) =>
    change(zone, { currentIndex, positionMs: 0, state: 'PLAYING' })
  const stop = (zone: RunningZone) => change(zone, { state: 'IDLE', positionMs: 0 })

  // Serves the next and previous commands as well as the timer. It doesn't treat the repeat mode
  // 'one' specially, so a listener can still skip away from a repeated entry.
  function playNext(zone: RunningZone, step = 1) {
    const { queue, currentIndex, shuffleEnabled, repeatMode } = zone
    if (queue.length === 0) return stop(zone)
    // Shuffle ignores `step` and moves by 1 to length - 1 places, which can't lead back to the
    // current entry. With a single entry the shift is 1 and the modulo below returns to it.
    const shift = shuffleEnabled ? 1 + Math.floor(Math.random() * (queue.length - 1)) : step
    const next = currentIndex + shift
    // Only running past the end stops the zone. Going back from the first entry wraps round,
    // whatever the repeat mode.
    if (next >= queue.length && repeatMode === 'none' && !shuffleEnabled) return stop(zone)
    // Adding the length keeps the index from being negative: with 5 entries, -1 becomes 4, and 5
    // becomes 0.
    playAt(zone, (next + queue.length) % queue.length)
  }

  // Expects a new array instead of an altered `zone.queue`. The queue event is built after
  // `change`, so it carries the new entries and index.
  function changeQueue(zone: RunningZone, queue: QueueEntry[], changes: Partial<RunningZone> = {}) {
    // Either false, which spreads to nothing, or the values of a stopped zone. They are spread
    // last, so an emptied queue stops the zone whatever the caller passed.
    const isEmpty = queue.length === 0 && { state: 'IDLE' as const, positionMs: 0, currentIndex: 0 }
    change(zone, { queue, ...changes, ...isEmpty })
    emit('audio:zone:queue', { zoneId: zone.id, queue: stateOf(zone).queue })
  }

  const zoneOf = (call: RequestContext) => find(zones, call.req.param('id') ?? '', 'Zone')
  const memberOf = (call: RequestContext) =>
    find(zoneOf(call).members, call.req.param('memberId') ?? '', 'Member')
  /**
   * Everybody may control the playback, but only residents and installers may change the zones and
   * their members.
   */
  const allowChanges = (call: RequestContext) => allow(call, 'resident', 'installer')

  api.get('/audio-zones', (call) => call.json(zones.map(toResponse)))
  api.post('/audio-zones', async (call) => {
    allowChanges(call)
    const body = await bodyOf(call)
    const icon = body.icon === undefined ? null : textOf(body, 'icon')
    const newZone = zone(randomUUID(), textOf(body, 'name'), icon)
    zones.push(newZone)
    return call.json({ id: newZone.id, name: newZone.name, icon }, 201)
  })
  api.put('/audio-zones/:id', async (call) => {
    allowChanges(call)
    // Hides the `zone` function from the outer scope within this handler.
    const zone = zoneOf(call)
    const body = await bodyOf(call)
    if ('name' in body) zone.name = textOf(body, 'name')
    if ('icon' in body) zone.icon = textOf(body, 'icon')
    return call.json({ id: zone.id, name: zone.name, icon: zone.icon })
  })
  api.delete('/audio-zones/:id', (call) => {
    allowChanges(call)
    const zone = zoneOf(call)
    // Sends a last IDLE state to the listeners before the zone leaves the list.
    stop(zone)
    zones.splice(zones.indexOf(zone), 1)
    emit('audio:zone:members', { zoneId: zone.id })
    return call.json({ success: true })
  })
  api.get('/audio-zones/:id/state', (call) => call.json(stateOf(zoneOf(call))))

  api.post('/audio-zones/:id/members', async (call) => {
    allowChanges(call)
    const { id, members } = zoneOf(call)
    const body = await bodyOf(call)
    const { panelId, appDeviceId } = body as Partial<AudioZoneMember>
    // True if both ids are given or neither is.
    if (!panelId === !appDeviceId)
      throw new HubError(400, 'Either panelId or appDeviceId is needed')
    if (panelId) find(home.panels, panelId, 'Panel')
    if (members.some((item) => item.panelId === panelId && item.appDeviceId === appDeviceId)) {
      throw new HubError(409, 'This device belongs to the zone already')
    }
    const newMember = zoneMember(
      panelId ? { panelId } : { appDeviceId },
      textOf(body, 'memberName'),
    )
    members.push(newMember)
    emit('audio:zone:members', { zoneId: id })
    return call.json(newMember, 201)
  })
  api.patch('/audio-zones/:id/members/:memberId', async (call) => {
    const member = memberOf(call)
    const body = await bodyOf(call)
    if ('volume' in body) member.volume = numberIn(body, 'volume', 0, 100)
    // Any value other than `true` unmutes the member.
    if ('muted' in body) member.muted = body.muted === true
    emit('audio:zone:members', { zoneId: zoneOf(call).id })
    return call.json(member)
  })
  api.delete('/audio-zones/:id/members/:memberId', (call) => {
    allowChanges(call)
    const { id, members } = zoneOf(call)
    members.splice(members.indexOf(memberOf(call)), 1)
    emit('audio:zone:members', { zoneId: id })
    return call.json({ success: true })
  })

  api.post('/audio-zones/:id/queue', async (call) => {
    const zone = zoneOf(call)
    const { mediaItemIds } = await bodyOf(call)
    if (!Array.isArray(mediaItemIds)) throw new HubError(400, 'mediaItemIds is a list')
    // `itemOf` throws on an unknown id before `changeQueue` runs, so a request adds either all its
    // songs or none.
    changeQueue(zone, [...zone.queue, ...mediaItemIds.map((id) => queueEntry(itemOf(id)))])
    return call.json({ success: true })
  })
  api.delete('/audio-zones/:id/queue', (call) => {
    changeQueue(zoneOf(call), [])
    return call.json({ success: true })
  })
  api.delete('/audio-zones/:id/queue/:entryId', (call) => {
    const zone = zoneOf(call)
    const { queue, currentIndex } = zone
    const removedIndex = queue.indexOf(find(queue, call.req.param('entryId'), 'Entry'))
    const remainingEntries = queue.filter((_, index) => index !== removedIndex)
    // The index must keep pointing at the entry that is playing, so it drops by one if an earlier
    // entry goes. If the current entry itself goes, its successor takes over the index and starts
    // at 0. Removing the last of 5 gives 4 % 4 = 0, the first entry. Removing the only one gives 0
    // % 0, which is NaN, hence the `|| 0`.
    if (removedIndex < currentIndex)
      changeQueue(zone, remainingEntries, { currentIndex: currentIndex - 1 })
    else if (removedIndex > currentIndex) changeQueue(zone, remainingEntries)
    else
      changeQueue(zone, remainingEntries, {
        positionMs: 0,
        currentIndex: currentIndex % remainingEntries.length || 0,
      })
    return call.json({ success: true })
  })

  const commands: Record<string, (zone: RunningZone, body: Record<string, unknown>) => void> = {
    play(zone, body) {
      if ('queueIndex' in body) {
        playAt(zone, numberIn(body, 'queueIndex', 0, zone.queue.length - 1))
      } else if ('mediaItemId' in body) {
        // Taken before the edit: `changeQueue` leaves this array alone, so its length is the index
        // of the appended entry.
        const { queue } = zone
        changeQueue(zone, [...queue, queueEntry(itemOf(body.mediaItemId))])
        playAt(zone, queue.length)
      } else if (zone.queue.length === 0) throw new HubError(409, 'There is nothing to play')
      else change(zone, { state: 'PLAYING' })
    },
    // Does nothing and sends no event unless the zone is playing.
    pause: (zone) => zone.state === 'PLAYING' && change(zone, { state: 'PAUSED' }),
    stop,
    // Wrapped so that the request body, which is passed as the second argument, doesn't end up as
    // `step`.
    next: (zone) => playNext(zone),
    previous: (zone) => playNext(zone, -1),
    // There is no upper limit here. If a playing zone is moved past the end of its entry, the next
    // tick of the timer moves on.
    seek: (zone, body) => change(zone, { positionMs: numberIn(body, 'positionMs', 0, Infinity) }),
    volume: (zone, body) => change(zone, { volume: numberIn(body, 'level', 0, 100) }),
    shuffle: (zone, body) => change(zone, { shuffleEnabled: body.enabled === true }),
    repeat(zone, { mode }) {
      if (!modes.includes(mode)) throw new HubError(400, 'mode is none, all or one')
      change(zone, { repeatMode: mode as RepeatMode })
    },
  }
  for (const [name, run] of Object.entries(commands)) {
    api.post(`/audio-zones/:id/${name}`, async (call) => {
      const hasBody = !['pause', 'stop', 'next', 'previous'].includes(name)
      // The zone is looked up first, so an unknown zone fails before the body is read.
      run(zoneOf(call), hasBody ? await bodyOf(call) : {})
      return call.json({ success: true })
    })
  }

  hub.every(500, () => {
    for (const zone of zones) {
      const duration = zone.queue[zone.currentIndex]?.mediaItem?.duration
      // Durations are in seconds and positions in milliseconds. An entry without a duration, such
      // as an uploaded file, plays until somebody changes it.
      if (zone.state !== 'PLAYING' || !duration || positionOf(zone) < duration * 1000) continue
      if (zone.repeatMode === 'one') playAt(zone, zone.currentIndex)
      else playNext(zone)
    }
  })
  // Index 2 relies on the five entries that were queued for this zone above.
  if (hub.simulateActivity) hub.after(700, () => playAt(downstairs, 2))
}

/**
 * A `const`, so `audioZones` may be called only after this module has been evaluated.
 */
const zoneMember = (
  device: Pick<AudioZoneMember, 'panelId' | 'appDeviceId'>,
  memberName: string,
): AudioZoneMember => ({ id: randomUUID(), ...device, memberName, volume: 60, muted: false })

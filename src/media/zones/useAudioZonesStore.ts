import { defineStore } from 'pinia'
import { computed, ref, shallowReactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { singleFlight } from '@/core/async'
import { createOnce } from '@/core/createOnce'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { onSessionEnd } from '@/core/session'
import { ApiError, apiDelete, apiJson, apiSend, nullIfNoRecord } from '@/core/transport'
import type { AudioZone, AudioZoneMember, AudioZoneState, RepeatMode, ZoneQueue } from './types'

/**
 * The audio zones: groups of devices that play the same music. The hub controls the playback, so
 * the result of a command arrives as an event.
 */
export const useAudioZonesStore = defineStore('audioZones', () => {
  const read = async () =>
    parseRecords<AudioZone>(await apiJson('/audio-zones'), 'id', { name: '', members: [] })
  const zoneList = liveList<AudioZone>({
    read,
    onLoaded(answer) {
      for (const { id, playback } of answer) if (playback) storeState(id, playback)
      if (!activeZone.value) activeZoneId.value = answer[0]?.id ?? null
    },
  })
  const { list: zones, loading, loaded, error } = zoneList
  const playbackStates = shallowReactive(new Map<string, AudioZoneState>())
  /** When the hub last reported each zone's position in its song, as a timestamp. */
  const positionReportedAt = new Map<string, number>()
  const activeZoneId = ref<string | null>(null)

  const activeZone = computed(() => zoneList.get(activeZoneId.value ?? '') ?? null)
  const activePlayback = computed(() => playbackStates.get(activeZoneId.value ?? '') ?? null)
  const isPlaying = computed(() => activePlayback.value?.state === 'PLAYING')

  const load = singleFlight(() => zoneList.load())
  /**
   * Loads the zones again. If that fails, it doesn't throw: the zones stay as they were, and
   * `error` is set.
   */
  const initialize = () => load()

  /**
   * Selects a zone. If the list is being loaded at that moment, the response may lack a zone that
   * was just created, and `onLoaded` then selects the first zone instead. `applyChange` undoes that
   * by selecting the chosen zone again.
   */
  const setActiveZone = (zoneId: string | null) =>
    zoneList.applyChange(() => {
      activeZoneId.value = zoneId
    })

  const create = createOnce<object, AudioZone>({
    existing: () => zones.value,
    read,
    async create(body) {
      const zone = nullIfNoRecord(await apiSend<AudioZone>('POST', '/audio-zones', body))
      return zone && { ...zone, members: [] }
    },
  })
  const createZone = (name: string, icon?: string): Promise<AudioZone> =>
    zoneList.send(create(icon ? { name, icon } : { name }), (zone) => {
      zoneList.add(zone)
      if (zone) activeZoneId.value ??= zone.id
    })

  async function updateZone(zoneId: string, changes: Partial<Pick<AudioZone, 'name' | 'icon'>>) {
    const request = apiSend<Partial<AudioZone>>('PUT', apiPath`/audio-zones/${zoneId}`, changes)
    await zoneList.send(request, (updated) => zoneList.update(zoneId, updated))
  }

  async function deleteZone(zoneId: string) {
    await zoneList.send(apiDelete(apiPath`/audio-zones/${zoneId}`), () => {
      zoneList.remove(zoneId)
      playbackStates.delete(zoneId)
      if (activeZoneId.value === zoneId) activeZoneId.value = zones.value[0]?.id ?? null
    })
  }

  const changeMembers = (
    zoneId: string,
    change: (members: AudioZoneMember[]) => AudioZoneMember[],
  ) => zoneList.update(zoneId, (zone) => ({ ...zone, members: change(zone.members) }))

  const addMember = (
    zoneId: string,
    device: Pick<AudioZoneMember, 'panelId' | 'appDeviceId' | 'memberName'>,
  ): Promise<AudioZoneMember> =>
    zoneList.send(
      apiSend<AudioZoneMember>('POST', apiPath`/audio-zones/${zoneId}/members`, device),
      // If the event about the new member has arrived before this response, the member is already
      // in the list. Replace it, so that it isn't in the list twice.
      (added) =>
        added &&
        changeMembers(zoneId, (members) => [...members.filter(({ id }) => id !== added.id), added]),
    )

  async function removeMember(zoneId: string, memberId: string) {
    await zoneList.send(apiDelete(memberPath(zoneId, memberId)), () =>
      changeMembers(zoneId, (members) => members.filter(({ id }) => id !== memberId)),
    )
  }

  const memberPath = (zoneId: string, memberId: string) =>
    apiPath`/audio-zones/${zoneId}/members/${memberId}`
  const setMemberVolume = (zoneId: string, memberId: string, volume: number) =>
    apiSend('PATCH', memberPath(zoneId, memberId), { volume })
  const setMemberMute = (zoneId: string, memberId: string, muted: boolean) =>
    apiSend('PATCH', memberPath(zoneId, memberId), { muted })

  /**
   * Loads the list of zones again if a request about a zone gets the response 404. This means that
   * the zone was deleted, and the hub sends no event when a zone is deleted.
   */
  async function reloadIfDeleted<A>(request: Promise<A>): Promise<A> {
    try {
      return await request
    } catch (reason) {
      if (reason instanceof ApiError && reason.status === 404) void zoneList.reread()
      throw reason
    }
  }

  /**
   * Sends a command to a zone, or to the active zone if none is given. If there is no active zone
   * either, it does nothing.
   */
  async function command(
    zoneId: string | null = activeZoneId.value,
    name: string,
    body?: object,
    method: 'POST' | 'DELETE' = 'POST',
  ) {
    if (zoneId)
      await reloadIfDeleted(apiSend(method, apiPath`/audio-zones/${zoneId}/` + name, body))
  }

  async function refreshZoneState(zoneId: string) {
    const request = reloadIfDeleted(
      apiJson<AudioZoneState | null>(apiPath`/audio-zones/${zoneId}/state`),
    )
    try {
      await zoneList.readPart(
        request.then((state) => ({ state, reportedAt: Date.now() })),
        ({ state, reportedAt }) => {
          if (state) applyState(zoneId, state, reportedAt)
        },
      )
    } catch {
      // Keep the last known state.
    }
  }

  function storeState(zoneId: string, state: AudioZoneState, reportedAt = Date.now()) {
    positionReportedAt.set(zoneId, reportedAt)
    // Some hubs send the queue only when it has changed. An empty queue can be null.
    const queue = state.queue === undefined ? playbackStates.get(zoneId)?.queue : state.queue
    playbackStates.set(zoneId, { ...state, queue })
  }
  function applyState(zoneId: string, state: AudioZoneState, reportedAt = Date.now()) {
    zoneList.applyChange(() => {
      storeState(zoneId, state, reportedAt)
      zoneList.update(zoneId, (zone) => ({
        ...zone,
        members: state.members ?? zone.members,
        playback: state.queue === undefined ? zone.playback : state,
      }))
    })
  }

  onHubEvent<AudioZoneState>('audio:zone:state', (state) => applyState(state.zoneId, state))
  onHubEvent<{ zoneId: string; queue: ZoneQueue }>('audio:zone:queue', ({ zoneId, queue }) => {
    zoneList.applyChange(() => {
      const state = playbackStates.get(zoneId)
      if (state) playbackStates.set(zoneId, { ...state, queue })
    })
  })
  // A zone that isn't in the list is new. Load the whole list, because the event doesn't contain
  // the zone's name.
  onHubEvent<{ zoneId: string }>('audio:zone:members', ({ zoneId }) =>
    zoneList.get(zoneId) ? refreshZoneState(zoneId) : zoneList.reread(),
  )

  onSessionEnd(() => {
    load.drop()
    playbackStates.clear()
    activeZoneId.value = null
  })

  return {
    zones,
    playbackStates,
    positionReportedAt,
    activeZoneId,
    loading,
    loaded,
    error,
    activeZone,
    activePlayback,
    isPlaying,
    initialize,
    /**
     * Loads the zones again in the background. Needed now and then, because the hub sends no event
     * when a zone is renamed.
     */
    reread: zoneList.reread,
    setActiveZone,
    createZone,
    updateZone,
    deleteZone,
    addMember,
    removeMember,
    setMemberVolume,
    setMemberMute,
    refreshZoneState,
    play: (zoneId?: string, mediaItemId?: string) =>
      command(zoneId, 'play', mediaItemId ? { mediaItemId } : {}),
    playQueueIndex: (queueIndex: number, zoneId?: string) =>
      command(zoneId, 'play', { queueIndex }),
    pause: (zoneId?: string) => command(zoneId, 'pause'),
    stop: (zoneId?: string) => command(zoneId, 'stop'),
    next: (zoneId?: string) => command(zoneId, 'next'),
    previous: (zoneId?: string) => command(zoneId, 'previous'),
    seek: (positionMs: number, zoneId?: string) => command(zoneId, 'seek', { positionMs }),
    setVolume: (level: number, zoneId?: string) => command(zoneId, 'volume', { level }),
    setRepeatMode: (mode: RepeatMode, zoneId?: string) => command(zoneId, 'repeat', { mode }),
    setShuffle: (enabled: boolean, zoneId?: string) => command(zoneId, 'shuffle', { enabled }),
    addToQueue: (mediaItemIds: string[], zoneId?: string) =>
      command(zoneId, 'queue', { mediaItemIds }),
    clearQueue: (zoneId?: string) => command(zoneId, 'queue', undefined, 'DELETE'),
    removeQueueItem: (entryId: string, zoneId?: string) =>
      command(zoneId, apiPath`queue/${entryId}`, undefined, 'DELETE'),
  }
})

import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { singleFlight } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList } from '@/core/hubList'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import type { AudioZone, AudioZoneMember, AudioZoneState, RepeatMode, ZoneQueue } from './types'

/**
 * The rooms that sound together, and what each zone plays. The hub does the playing: what a command
 * changed comes back as an event.
 */
export const useAudioZonesStore = defineStore('audioZones', () => {
  const zones = shallowRef<AudioZone[]>([])
  const playbackStates = shallowReactive(new Map<string, AudioZoneState>())
  /** When the hub told of each zone where it is in its song. */
  const positionsToldAt = new Map<string, number>()
  const activeZoneId = ref<string | null>(null)
  const loading = ref(false)
  const loaded = ref(false)
  /** Why the last load of the zones failed. */
  const error = ref<string | null>(null)

  const activeZone = computed(() => zoneOf(activeZoneId.value) ?? null)
  const activePlayback = computed(() => playbackStates.get(activeZoneId.value ?? '') ?? null)
  const isPlaying = computed(() => activePlayback.value?.state === 'PLAYING')

  const zoneOf = (zoneId: string | null) => zones.value.find(({ id }) => id === zoneId)
  function changeZone(zoneId: string, changes: (zone: AudioZone) => Partial<AudioZone>) {
    zones.value = zones.value.map((zone) =>
      zone.id === zoneId ? { ...zone, ...changes(zone) } : zone,
    )
  }

  const load = singleFlight(async () => {
    const isSame = sameSession()
    loading.value = true
    error.value = null
    try {
      const answer = hubList<AudioZone>(await apiJson('/audio-zones'), 'id', {
        name: '',
        members: [],
      })
      if (!isSame()) return
      zones.value = answer
      loaded.value = true
      for (const { id, playback } of answer) if (playback) keep(id, playback)
      if (!activeZone.value) activeZoneId.value = answer[0]?.id ?? null
    } catch (reason) {
      if (isSame()) error.value = reasonOf(reason)
    } finally {
      if (isSame()) loading.value = false
    }
  })

  /** Reads the zones anew. Never fails: they then stay as they were, and `error` tells. */
  const initialize = () => load()

  function setActiveZone(zoneId: string | null) {
    activeZoneId.value = zoneId
  }

  async function createZone(name: string, icon?: string): Promise<AudioZone> {
    const body = icon ? { name, icon } : { name }
    const created = await apiSend<AudioZone>('POST', '/audio-zones', body)
    const zone = { ...created, members: [] }
    zones.value = [...zones.value, zone]
    activeZoneId.value ??= zone.id
    return zone
  }

  async function updateZone(zoneId: string, changes: Partial<Pick<AudioZone, 'name' | 'icon'>>) {
    const updated = await apiSend<Partial<AudioZone>>(
      'PUT',
      apiPath`/audio-zones/${zoneId}`,
      changes,
    )
    changeZone(zoneId, () => updated)
  }

  async function deleteZone(zoneId: string) {
    await apiSend('DELETE', apiPath`/audio-zones/${zoneId}`)
    zones.value = zones.value.filter(({ id }) => id !== zoneId)
    playbackStates.delete(zoneId)
    if (activeZoneId.value === zoneId) activeZoneId.value = zones.value[0]?.id ?? null
  }

  async function addMember(
    zoneId: string,
    device: Pick<AudioZoneMember, 'panelId' | 'appDeviceId' | 'memberName'>,
  ): Promise<AudioZoneMember> {
    const path = apiPath`/audio-zones/${zoneId}/members`
    const added = await apiSend<AudioZoneMember>('POST', path, device)
    // The hub's word about its members may have been quicker than its answer.
    changeZone(zoneId, ({ members }) => ({
      members: [...members.filter(({ id }) => id !== added.id), added],
    }))
    return added
  }

  async function removeMember(zoneId: string, memberId: string) {
    await apiSend('DELETE', memberPath(zoneId, memberId))
    changeZone(zoneId, ({ members }) => ({ members: members.filter(({ id }) => id !== memberId) }))
  }

  const memberPath = (zoneId: string, memberId: string) =>
    apiPath`/audio-zones/${zoneId}/members/${memberId}`
  const setMemberVolume = (zoneId: string, memberId: string, volume: number) =>
    apiSend('PATCH', memberPath(zoneId, memberId), { volume })
  const setMemberMute = (zoneId: string, memberId: string, muted: boolean) =>
    apiSend('PATCH', memberPath(zoneId, memberId), { muted })

  /** Without a zone it is the active one that is meant; without that, nobody. */
  async function command(
    zoneId: string | null = activeZoneId.value,
    name: string,
    body?: object,
    method: 'POST' | 'DELETE' = 'POST',
  ) {
    if (zoneId) await apiSend(method, apiPath`/audio-zones/${zoneId}/` + name, body)
  }

  async function refreshZoneState(zoneId: string) {
    const isSame = sameSession()
    try {
      const state = await apiJson<AudioZoneState | null>(apiPath`/audio-zones/${zoneId}/state`)
      if (state && isSame()) take(zoneId, state)
    } catch {
      // What was known before still stands.
    }
  }

  function keep(zoneId: string, state: AudioZoneState) {
    positionsToldAt.set(zoneId, Date.now())
    playbackStates.set(zoneId, state)
  }
  function take(zoneId: string, state: AudioZoneState) {
    keep(zoneId, state)
    changeZone(zoneId, ({ members, playback }) => ({
      members: state.members ?? members,
      playback: state.queue ? state : playback,
    }))
  }

  onHubEvent<AudioZoneState>('audio:zone:state', (state) => take(state.zoneId, state))
  onHubEvent<{ zoneId: string; queue: ZoneQueue }>('audio:zone:queue', ({ zoneId, queue }) => {
    const state = playbackStates.get(zoneId)
    if (state) playbackStates.set(zoneId, { ...state, queue })
  })
  onHubEvent<{ zoneId: string }>('audio:zone:members', ({ zoneId }) => refreshZoneState(zoneId))

  // What happened while no events came is only known to the hub.
  onHubConnect(() => {
    if (loaded.value || error.value) void load()
  })

  onSessionEnd(() => {
    load.drop()
    zones.value = []
    playbackStates.clear()
    activeZoneId.value = null
    loading.value = false
    loaded.value = false
    error.value = null
  })

  return {
    zones,
    playbackStates,
    positionsToldAt,
    activeZoneId,
    loading,
    loaded,
    error,
    activeZone,
    activePlayback,
    isPlaying,
    initialize,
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

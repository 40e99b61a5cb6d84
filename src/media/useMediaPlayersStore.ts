import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, shallowRef } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { latestWins, singleFlight } from '@/core/async'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import { hubList } from '@/core/hubList'
import { onSessionEnd } from '@/core/session'
import { apiJson, apiSend } from '@/core/transport'
import type {
  LibraryFilter,
  MediaLibraryItem,
  MediaPlayer,
  PlaybackState,
  PlayerCommand,
} from './types'

const STALE_MS = 30_000

/** The home's players, what each of them plays, and the hub's own library of music and films. */
export const useMediaPlayersStore = defineStore('mediaPlayers', () => {
  const players = shallowRef<MediaPlayer[]>([])
  const libraryItems = shallowRef<MediaLibraryItem[]>([])
  const playbackStates = shallowReactive(new Map<string, PlaybackState>())
  const loading = ref(false)
  const loaded = ref(false)
  const error = ref<string | null>(null)
  const lastUpdated = ref(0)
  const activePlayerId = ref<string | null>(null)

  const listReads = latestWins()
  const libraryReads = latestWins()
  let session = 0

  const byId = computed(() => new Map(players.value.map((player) => [player.id, player])))
  const playersByIntegration = computed(() => {
    const groups = new Map<string, MediaPlayer[]>()
    for (const player of players.value) {
      groups.set(player.integrationId, [...(groups.get(player.integrationId) ?? []), player])
    }
    return groups
  })
  const activePlayer = computed(() => byId.value.get(activePlayerId.value ?? '') ?? null)
  const activePlaybackState = computed(() => playbackStates.get(activePlayerId.value ?? '') ?? null)
  const connectedPlayers = computed(() => players.value.filter(({ connected }) => connected))
  const itemsOf = (type: MediaLibraryItem['mediaType']) =>
    computed(() => libraryItems.value.filter(({ mediaType }) => mediaType === type))

  async function load(task: 'initialize' | 'refresh') {
    const isLatest = listReads()
    loading.value = true
    error.value = null
    try {
      const answer = hubList<MediaPlayer>(await apiJson('/media-players'), 'id')
      if (!isLatest()) return
      changePlayers(answer)
      loaded.value = true
    } catch (reason) {
      if (!isLatest()) return
      error.value = `Failed to ${task === 'refresh' ? 'refresh' : 'load'} media players`
      console.error(`[MediaPlayersStore] Failed to ${task}:`, reason)
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  const loadFirst = singleFlight(() => load('initialize'))

  /** Loads the players unless they are there already. Never fails: `error` tells. */
  async function initialize(): Promise<void> {
    if (!loaded.value) await loadFirst()
  }

  /** Loads the players again. Never fails: the list then stays as it was. */
  const refresh = () => load('refresh')
  const isStale = () => Date.now() - lastUpdated.value > STALE_MS

  async function loadLibrary({ mediaType, search, offset, limit }: LibraryFilter = {}) {
    const isLatest = libraryReads()
    const filter = { mediaType: mediaType || null, search: search || null, offset, limit }
    try {
      const answer = await apiJson<MediaLibraryItem[] | { items?: MediaLibraryItem[] } | null>(
        withQuery('/media-library', filter),
      )
      const items = Array.isArray(answer) ? answer : answer?.items
      if (isLatest()) libraryItems.value = hubList(items ?? [], 'id')
      return answer
    } catch (reason) {
      console.error('[MediaPlayersStore] Failed to load library:', reason)
      throw reason
    }
  }

  /** Null when the hub doesn't tell; what was known before then stays. */
  async function fetchPlaybackState(playerId: string): Promise<PlaybackState | null> {
    const mine = session
    try {
      const state = await apiJson<PlaybackState | null>(apiPath`/media-players/${playerId}/state`)
      if (state && mine === session) playbackStates.set(playerId, state)
      return state
    } catch {
      return null
    }
  }

  async function sendCommand(playerId: string, command: PlayerCommand): Promise<void> {
    const mine = session
    await apiSend('POST', apiPath`/media-players/${playerId}/command`, command)
    if (mine !== session) return
    if (command.command === 'play' || command.command === 'cast') activePlayerId.value = playerId
    if (command.command === 'stop') release(playerId)
  }

  async function deletePlayer(playerId: string): Promise<void> {
    await apiSend('DELETE', apiPath`/media-players/${playerId}`)
    removePlayer(playerId)
  }

  const discoverDevices = (integrationId: string) =>
    apiSend('POST', apiPath`/integrations/${integrationId}/media-players/discover`)

  /** Where the user allows the hub to play from their account. */
  async function getSpotifyAuthUrl(integrationId: string): Promise<string> {
    const { url } = await apiJson<{ url: string }>(
      apiPath`/integrations/${integrationId}/spotify/auth-url`,
    )
    return url
  }

  const completeSpotifyAuth = (integrationId: string, code: string) =>
    apiSend('POST', apiPath`/integrations/${integrationId}/spotify/callback`, { code })

  function changePlayers(list: MediaPlayer[]) {
    players.value = list
    lastUpdated.value = Date.now()
  }
  function addPlayer(player: MediaPlayer) {
    if (!byId.value.has(player.id)) changePlayers([...players.value, player])
  }
  function updatePlayer(playerId: string, changes: Partial<MediaPlayer>) {
    changePlayers(
      players.value.map((player) => (player.id === playerId ? { ...player, ...changes } : player)),
    )
  }
  function removePlayer(playerId: string) {
    changePlayers(players.value.filter(({ id }) => id !== playerId))
    playbackStates.delete(playerId)
    release(playerId)
  }
  function setActivePlayer(playerId: string | null) {
    activePlayerId.value = playerId
  }
  function release(playerId: string) {
    if (activePlayerId.value === playerId) activePlayerId.value = null
  }

  /** Until somebody has asked for the players, nobody needs to hear of them. */
  function hear<P>(event: string, apply: (payload: P) => void) {
    onHubEvent<P>(event, (payload) => {
      if (loaded.value) apply(payload)
    })
  }
  hear<MediaPlayer>('media_player:created', addPlayer)
  hear<Partial<MediaPlayer> & { id: string }>('media_player:updated', (changes) =>
    updatePlayer(changes.id, changes),
  )
  hear<{ id: string }>('media_player:deleted', ({ id }) => removePlayer(id))
  hear<{ playerId: string; state: PlaybackState }>(
    'playback_state_changed',
    ({ playerId, state }) => {
      playbackStates.set(playerId, state)
      if (state.isPlaying) activePlayerId.value ??= playerId
    },
  )
  hear('media_library:items_added', () => void loadLibrary().catch(() => {}))
  hear<{ id: string }>('media_library:item_deleted', (gone) => {
    libraryItems.value = libraryItems.value.filter(({ id }) => id !== gone.id)
  })

  // What happened while no events came is only known to the hub.
  onHubConnect(() => {
    if (loaded.value) void refresh()
  })

  onSessionEnd(() => {
    session++
    listReads.drop()
    libraryReads.drop()
    loadFirst.drop()
    players.value = []
    libraryItems.value = []
    playbackStates.clear()
    loading.value = false
    loaded.value = false
    error.value = null
    lastUpdated.value = 0
    activePlayerId.value = null
  })

  return {
    players,
    libraryItems,
    playbackStates,
    loading,
    loaded,
    error,
    lastUpdated,
    activePlayerId,
    playersByIntegration,
    activePlayer,
    activePlaybackState,
    connectedPlayers,
    audioItems: itemsOf('audio'),
    videoItems: itemsOf('video'),
    getPlayer: (playerId: string) => byId.value.get(playerId),
    getPlayersByIntegration: (integrationId: string) =>
      playersByIntegration.value.get(integrationId) ?? [],
    initialize,
    refresh,
    isStale,
    loadLibrary,
    fetchPlaybackState,
    sendCommand,
    deletePlayer,
    discoverDevices,
    getSpotifyAuthUrl,
    completeSpotifyAuth,
    addPlayer,
    updatePlayer,
    removePlayer,
    setActivePlayer,
  }
})

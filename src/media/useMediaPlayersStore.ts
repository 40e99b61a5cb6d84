/*
 * Keeps the players, their playback states and the media library in step with the hub. Players are
 * held by a `liveList`, and changes from requests and hub events go through it, so that a response
 * requested earlier doesn't undo them. Playback states and the active player's id are kept beside
 * the list, and have to be cleaned up together with it when a player goes. The library is
 * separate: it is replaced as a whole by the latest load, and reloaded when the hub reports new
 * items. When the session ends, everything is emptied.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, shallowRef, watch } from 'vue'
import { apiPath, withQuery } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { liveList } from '@/core/liveList'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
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
  const playerList = liveList<MediaPlayer>({
    read: async () => parseRecords(await apiJson('/media-players'), 'id'),
    // `loaded` is declared below, so it may only be read when this function is called, not while
    // the list is being created.
    errorText: (): string => `Failed to ${loaded.value ? 'refresh' : 'load'} media players`,
  })
  const { list: players, loading, loaded, error } = playerList
  // Only replacing the array triggers updates, so items must not be changed in place.
  const libraryItems = shallowRef<MediaLibraryItem[]>([])
  // Shallow as well: a changed state has to be stored as a new object with `set`.
  const playbackStates = shallowReactive(new Map<string, PlaybackState>())
  const lastUpdated = ref(0)
  const activePlayerId = ref<string | null>(null)

  const latestLibraryLoad = latestWins()

  // Runs on each replacement of the list, not only after a load. It is synchronous because a
  // delayed run could overwrite the 0 that the end of the session sets.
  watch(players, () => (lastUpdated.value = Date.now()), { flush: 'sync' })

  const playersByIntegration = computed(() => {
    const groups = new Map<string, MediaPlayer[]>()
    for (const player of players.value) {
      groups.set(player.integrationId, [...(groups.get(player.integrationId) ?? []), player])
    }
    return groups
  })
  // Null also if an id is set but the list has no such player.
  const activePlayer = computed(() => playerList.get(activePlayerId.value ?? '') ?? null)
  const activePlaybackState = computed(() => playbackStates.get(activePlayerId.value ?? '') ?? null)
  const connectedPlayers = computed(() => players.value.filter(({ connected }) => connected))
  const itemsOf = (type: MediaLibraryItem['mediaType']) =>
    computed(() => libraryItems.value.filter(({ mediaType }) => mediaType === type))

  /**
   * Loads the players again. If that fails, it doesn't throw: the list stays as it was, and `error`
   * is set.
   */
  const refresh = () => playerList.load()
  // Before the first change of the list, `lastUpdated` is 0, so the list counts as stale. After a
  // change at 10,000 ms it is still fresh at 40,000 and stale from 40,001.
  const isStale = () => Date.now() - lastUpdated.value > STALE_MS

  async function loadLibrary({ mediaType, search, offset, limit }: LibraryFilter = {}) {
    // Taken before the request is sent, so the order of the calls decides which load wins, not the
    // order of the responses.
    const isLatest = latestLibraryLoad()
    // `||` turns an empty type or search into null, which drops it from the query. `offset` is
    // passed as it is, because 0 is valid.
    const filter = { mediaType: mediaType || null, search: search || null, offset, limit }
    try {
      const answer = await apiJson<MediaLibraryItem[] | { items?: MediaLibraryItem[] } | null>(
        withQuery('/media-library', filter),
      )
      // The hub answers with a bare array or with an object that has `items`. A null answer counts
      // as an empty library.
      const items = Array.isArray(answer) ? answer : answer?.items
      // An overtaken load leaves the list alone, but its caller still gets the answer.
      if (isLatest()) libraryItems.value = parseRecords(items ?? [], 'id')
      return answer
    } catch (reason) {
      console.error('[MediaPlayersStore] Failed to load library:', reason)
      throw reason
    }
  }

  /**
   * Loads what a player is playing. If that fails, it returns null, and the last known state stays.
   */
  async function fetchPlaybackState(playerId: string): Promise<PlaybackState | null> {
    const request = apiJson<PlaybackState | null>(apiPath`/media-players/${playerId}/state`)
    try {
      // `readPart` ties the response to the list's changes: if an event has set a newer state
      // while the request was pending, the older response doesn't replace it.
      return await playerList.readPart(request, (state) => {
        if (state) playbackStates.set(playerId, state)
      })
    } catch {
      return null
    }
  }

  async function sendCommand(playerId: string, command: PlayerCommand): Promise<void> {
    // Remembered before sending. If the user logs out while the command is pending, it must not
    // set an active player in the session that follows.
    const isSameSession = sameSession()
    await apiSend('POST', apiPath`/media-players/${playerId}/command`, command)
    if (!isSameSession()) return
    // Only these two commands make a player active. Pausing or changing the volume leaves the
    // choice as it is.
    if (command.command === 'play' || command.command === 'cast') activePlayerId.value = playerId
    if (command.command === 'stop') clearIfActive(playerId)
  }

  async function deletePlayer(playerId: string): Promise<void> {
    const path = apiPath`/media-players/${playerId}`
    await playerList.send(apiDelete(path), () => removePlayer(playerId))
  }

  const discoverDevices = (integrationId: string) =>
    apiSend('POST', apiPath`/integrations/${integrationId}/media-players/discover`)

  /**
   * Returns the address of the music service's page on which the user allows the hub to use their
   * account.
   */
  async function getSpotifyAuthUrl(integrationId: string): Promise<string> {
    const { url } = await apiJson<{ url: string }>(
      apiPath`/integrations/${integrationId}/spotify/auth-url`,
    )
    return url
  }

  const completeSpotifyAuth = (integrationId: string, code: string) =>
    apiSend('POST', apiPath`/integrations/${integrationId}/spotify/callback`, { code })

  // The list, the playback state and the active id change in one step. `applyChange` also keeps a
  // list that was requested earlier from bringing the player back.
  const removePlayer = (playerId: string) =>
    playerList.applyChange(() => {
      playerList.remove(playerId)
      playbackStates.delete(playerId)
      clearIfActive(playerId)
    })
  function setActivePlayer(playerId: string | null) {
    activePlayerId.value = playerId
  }
  function clearIfActive(playerId: string) {
    if (activePlayerId.value === playerId) activePlayerId.value = null
  }

  /**
   * Listens for an event of the hub, but ignores it until the players have been requested for the
   * first time.
   */
  function onPlayerEvent<P>(event: string, apply: (payload: P) => void) {
    onHubEvent<P>(event, (payload) => {
      // `loading` counts too, because a change that arrives during the first load may be missing
      // from its response.
      if (loaded.value || loading.value) apply(payload)
    })
  }
  onPlayerEvent<MediaPlayer>('media_player:created', playerList.add)
  onPlayerEvent<Partial<MediaPlayer> & { id: string }>('media_player:updated', (changes) =>
    playerList.update(changes.id, changes),
  )
  onPlayerEvent<{ id: string }>('media_player:deleted', ({ id }) => removePlayer(id))
  onPlayerEvent<{ playerId: string; state: PlaybackState }>(
    'playback_state_changed',
    ({ playerId, state }) => {
      playerList.applyChange(() => playbackStates.set(playerId, state))
      // `??=` lets a playing device become active only if none is, so a second one doesn't take
      // over from the first.
      if (state.isPlaying) activePlayerId.value ??= playerId
    },
  )
  // `loadLibrary` has already logged the failure, and nobody waits for this call, so the rejection
  // ends here.
  onPlayerEvent('media_library:items_added', () => void loadLibrary().catch(() => {}))
  onPlayerEvent<{ id: string }>('media_library:item_deleted', (deletedItem) => {
    libraryItems.value = libraryItems.value.filter(({ id }) => id !== deletedItem.id)
  })

  onSessionEnd(() => {
    // Keeps a library load that is still pending from filling the list after the session has
    // ended. The players aren't reset here, because `liveList` empties its own list.
    latestLibraryLoad.drop()
    libraryItems.value = []
    playbackStates.clear()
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
    getPlayer: playerList.get,
    // Returns the cached group itself, so callers must not change the array.
    getPlayersByIntegration: (integrationId: string) =>
      playersByIntegration.value.get(integrationId) ?? [],
    /**
     * Loads the players unless they are already loaded. If that fails, it doesn't throw, but sets
     * `error`.
     */
    initialize: playerList.initialize,
    refresh,
    isStale,
    loadLibrary,
    fetchPlaybackState,
    sendCommand,
    deletePlayer,
    discoverDevices,
    getSpotifyAuthUrl,
    completeSpotifyAuth,
    addPlayer: playerList.add,
    updatePlayer: playerList.update,
    removePlayer,
    setActivePlayer,
  }
})

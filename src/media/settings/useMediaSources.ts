/*
 * Gathers what an integration can use as a media source into one reactive object, which each call
 * of `useMediaSources` creates anew. A discovery goes through the players store, replaces the
 * found devices, and then reads Spotify devices and Plex libraries only if the answer says that
 * those accounts are connected. Adding a device converts it with `playerFrom`, creates the player
 * at the hub, refreshes the store and only then takes the device off the found list.
 */
import { reactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { createOnce } from '@/core/createOnce'
import { parseRecords } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import type { MediaPlayer } from '../types'
import { useMediaPlayersStore } from '../useMediaPlayersStore'
import { logAndRethrow } from './logAndRethrow'
import type { DiscoveredMediaDevice, Discovery, PlexLibrary, SpotifyDevice } from './types'

export interface MediaSources {
  /** Devices that were found in the network and aren't players yet. */
  foundDevices: DiscoveredMediaDevice[]
  spotifyLinked: boolean
  spotifyDevices: SpotifyDevice[]
  plexConnected: boolean
  plexLibraries: PlexLibrary[]
  discover(): Promise<void>
  add(device: DiscoveredMediaDevice): Promise<void>
  /** Call this when an account has just been linked, to load the account's devices. */
  onSpotifyLinked(): void
}

/**
 * The same value becomes the player's `uuid` and decides which found device `add` removes.
 */
const identityOf = ({ udn, id }: DiscoveredMediaDevice) => udn ?? id

/**
 * The devices, accounts and libraries that the integration can use. Most of them are only known
 * after `discover`.
 */
export function useMediaSources(integrationId: string, spotifyLinked: boolean): MediaSources {
  const store = useMediaPlayersStore()

  const sources = reactive<MediaSources>({
    foundDevices: [],
    spotifyLinked,
    spotifyDevices: [],
    plexConnected: false,
    plexLibraries: [],
    // `discover()` and `add(device)` here call the functions declared below, not these properties,
    // so nothing recurses.
    discover: () => discover().catch(logAndRethrow('Discovery failed')),
    add: (device) => add(device).catch(logAndRethrow('Failed to add device')),
    onSpotifyLinked() {
      // Set before the request, so the account counts as linked even while the devices load or if
      // that fails.
      sources.spotifyLinked = true
      readSpotifyDevices().catch(() => {})
    },
  })

  async function discover() {
    const answer = (await store.discoverDevices(integrationId)) as Partial<Discovery> | null
    sources.foundDevices = [
      ...parseRecords<DiscoveredMediaDevice>(answer?.dlna ?? [], null),
      ...parseRecords<DiscoveredMediaDevice>(answer?.chromecasts ?? [], null),
    ]
    sources.spotifyLinked = answer?.spotifyAuthenticated ?? false
    sources.plexConnected = answer?.plexConnected ?? false
    // The found devices and both flags are already set here, so they stay if one of these reads
    // fails.
    if (sources.spotifyLinked) await readSpotifyDevices()
    if (sources.plexConnected) {
      const path = apiPath`/integrations/${integrationId}/plex/libraries`
      sources.plexLibraries = parseRecords(await apiJson(path), 'key')
    }
  }

  const addPlayer = createOnce<ReturnType<typeof playerFrom>, MediaPlayer, unknown>({
    existing: () => store.players,
    async read() {
      await store.refresh()
      return store.players
    },
    // `MediaPlayer` has no `uuid`, so name and hostname together identify a player.
    isSame: (player, { playerName, hostname }) =>
      player.playerName === playerName && player.hostname === hostname,
    create: (player) =>
      apiSend('POST', apiPath`/integrations/${integrationId}/media-players`, player),
  })
  async function add(device: DiscoveredMediaDevice) {
    await addPlayer(playerFrom(device))
    await store.refresh()
    // Reached only after the player was created, so a device whose `add` failed stays listed and
    // can be tried again.
    sources.foundDevices = sources.foundDevices.filter(
      (other) => identityOf(other) !== identityOf(device),
    )
  }

  async function readSpotifyDevices() {
    const path = apiPath`/integrations/${integrationId}/spotify/devices`
    sources.spotifyDevices = parseRecords(await apiJson(path), 'id')
  }

  return sources
}

export function playerFrom(device: DiscoveredMediaDevice) {
  // Devices come with either `hostname` and `modelName` or `host` and `model`. For example, `host`
  // 'c.local' and `model` 'P43' give a chromecast with hostname 'c.local' and modelName 'P43'.
  const { name, type, host, hostname, port, manufacturer, modelName, model } = device
  const dlnaType = type === 'server' ? 'dlna_server' : 'dlna_renderer'
  return {
    playerName: name,
    playerType: host ? 'chromecast' : dlnaType,
    hostname: hostname ?? host,
    port,
    uuid: identityOf(device),
    manufacturer,
    modelName: modelName ?? model,
  }
}

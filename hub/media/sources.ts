/*
 * Registers the routes that discover and add media players and that link a music account. Players
 * live behind the two functions of `Players`, while the linked account is kept in the `config` of
 * its integration. Linking runs in a fixed order: `auth-url` stores a return address under a fresh
 * code, the page at `/music-account/:code` offers that address as a link, and `callback` consumes
 * the code and writes an access token. Pending codes are held in memory only, so a restart ends
 * any linking that is under way.
 */
import { html } from 'hono/html'
import { randomUUID } from 'node:crypto'
import type { DiscoveredMediaDevice } from '@/media/settings/types'
import type { MediaPlayer } from '@/media/types'
import { allow, bodyOf, find, HubError, numberIn, textOf, type RequestContext } from '../http'
import type { Hub } from '../hub'
import { integrationFor } from '../integrations/integrationFor'

/**
 * Fixed search results. These entries carry their address in `hostname` and the ones below in
 * `host`, so the discovery route has to filter the two lists by different fields.
 */
const dlnaDevices: DiscoveredMediaDevice[] = [
  {
    udn: 'uuid:bedroom-speaker',
    name: 'Bedroom Speaker',
    hostname: '192.168.1.43',
    port: 49152,
    manufacturer: 'Aurelia Sound',
    modelName: 'Sonata Mini',
  },
]
const chromecasts: DiscoveredMediaDevice[] = [
  {
    id: 'studio-screen',
    name: 'Studio Screen',
    host: '192.168.1.44',
    port: 8009,
    manufacturer: 'Tivela',
    model: 'Panorama 43',
  },
]

/**
 * Typed as `unknown[]` so that `includes` accepts the unchecked value of a request body without a
 * cast.
 */
const playerTypes: unknown[] = ['dlna_renderer', 'dlna_server', 'chromecast', 'spotify', 'plex']

/**
 * The `state` parameter of the address to which the music service sends the user back. By this
 * value, the client recognises that the user comes from the music service.
 */
const MUSIC_STATE = 'xnjl_cqvznvj_jdye'

interface Players {
  list: () => MediaPlayer[]
  add: (player: MediaPlayer) => void
}

/** Finds and adds media players, and links the account of a music service. */
export function mediaSources({ api, files, home, emitPerUser }: Hub, players: Players) {
  /** The address to which the user returns from the music service, by authorisation code. */
  const redirectUrls = new Map<string, string>()

  // Resolves `:id` for the routes below. Integrations of another type are refused with 409, so a
  // route that gets a result can rely on it being a media integration.
  function mediaOf(call: RequestContext) {
    const integration = find(home.integrations, call.req.param('id') ?? '', 'Integration')
    if (integration.integrationType !== 'media_player') {
      throw new HubError(409, 'This integration has no players')
    }
    return integration
  }

  api.post('/integrations/:id/media-players/discover', (call) => {
    allow(call, 'installer')
    const { config } = mediaOf(call)
    // Compares by host, because an added player gets a new random id that can't be matched with a
    // search result.
    const knownHosts = new Set(players.list().map(({ hostname }) => hostname))
    return call.json({
      dlna: dlnaDevices.filter(({ hostname }) => !knownHosts.has(hostname)),
      chromecasts: chromecasts.filter(({ host }) => !knownHosts.has(host)),
      spotifyAuthenticated: Boolean(config?.spotifyAccessToken),
      plexConnected: true,
    })
  })
  api.post('/integrations/:id/media-players', async (call) => {
    allow(call, 'installer')
    const integrationId = mediaOf(call).id
    const body = await bodyOf(call)
    // This check is what justifies the cast of `playerType` below.
    if (!playerTypes.includes(body.playerType)) throw new HubError(400, 'playerType is unknown')
    const player: MediaPlayer = {
      id: randomUUID(),
      integrationId,
      playerName: textOf(body, 'playerName'),
      playerType: body.playerType as MediaPlayer['playerType'],
      connected: true,
      hostname: textOf(body, 'hostname'),
      port: numberIn(body, 'port', 1, 65_535),
      manufacturer: String(body.manufacturer ?? ''),
      modelName: String(body.modelName ?? ''),
    }
    players.add(player)
    return call.json(player, 201)
  })

  api.get('/integrations/:id/plex/libraries', (call) => {
    mediaOf(call)
    return call.json([
      { key: '1', title: 'Films', type: 'movie' },
      { key: '2', title: 'Records', type: 'artist' },
    ])
  })
  api.get('/integrations/:id/spotify/devices', (call) => {
    // The presence of a token is the only sign that an account is linked. The callback route sets
    // it.
    if (!mediaOf(call).config?.spotifyAccessToken) throw new HubError(409, 'No account is linked')
    return call.json([
      { id: 'annas-phone', name: 'Anna’s iPhone', type: 'Smartphone', isActive: true },
      { id: 'dining-speaker', name: 'Dining Room', type: 'Speaker', isActive: false },
    ])
  })

  api.get('/integrations/:id/spotify/auth-url', (call) => {
    allow(call, 'installer')
    const { config } = mediaOf(call)
    if (!config?.spotifyClientId) throw new HubError(409, 'The Client ID is missing')
    const { origin } = new URL(call.req.url)
    const address = String(config.spotifyRedirectUri || `${origin}/auth/callback`)
    // Both tests are needed: the pattern alone accepts a bare `https:`, on which `new URL` below
    // would throw, and `canParse` alone accepts other schemes such as `mailto:`.
    if (!/^https?:/.test(address) || !URL.canParse(address)) {
      throw new HubError(409, 'The Redirect URI is no web address')
    }
    const code = randomUUID()
    const redirectUrl = new URL(address)
    redirectUrl.searchParams.set('state', MUSIC_STATE)
    // `code` has to come after `state`, because the Refuse link replaces everything from `code=`
    // to the end of the address. `?state=x&code=y` becomes `?state=x&error=access_denied`, so the
    // state survives.
    redirectUrl.searchParams.set('code', code)
    redirectUrls.set(code, redirectUrl.href)
    return call.json({ url: `${origin}/api/music-account/${code}` })
  })
  api.post('/integrations/:id/spotify/callback', async (call) => {
    allow(call, 'installer')
    const integration = mediaOf(call)
    const code = textOf(await bodyOf(call), 'code')
    // `delete` returns false for an unknown code, so checking and using up the code are one step.
    // A second callback with the same code gets 400.
    if (!redirectUrls.delete(code)) throw new HubError(400, 'This code is not valid')
    // The spread keeps the other settings, such as the client ID, and also works while `config` is
    // undefined.
    integration.config = { ...integration.config, spotifyAccessToken: randomUUID() }
    emitPerUser('integration:updated', (user) => integrationFor(integration, user))
    return call.json({ success: true })
  })

  /**
   * Simulates the page of the music service on which users sign in and allow the home to play
   * music.
   */
  files.get('/music-account/:code', (call) => {
    // Opening the page doesn't use up the code, so it can be reloaded until the callback has run.
    const redirectUrl = redirectUrls.get(call.req.param('code'))
    if (!redirectUrl) throw new HubError(404, 'This page has expired')
    return call.html(accountPage(redirectUrl))
  })
}

/**
 * Both links lead back to the client: Allow with the code, Refuse with an error in its place. The
 * `html` helper escapes the inserted addresses, so their `&` is valid within the attribute.
 */
const accountPage = (redirectUrl: string) =>
  html`<!doctype html>
    <html lang="en">
      <meta name="viewport" content="width=device-width" />
      <title>Music account</title>
      <style>
        body {
          display: grid;
          place-content: center;
          gap: 1rem;
          min-height: 90vh;
          font: 1.1rem system-ui;
          text-align: center;
        }
        a {
          padding: 0.8rem 2rem;
          border-radius: 2rem;
          background: #17803d;
          color: white;
          text-decoration: none;
        }
      </style>
      <h1>Music account</h1>
      <p>Linden House would like to play from your account.</p>
      <a href="${redirectUrl}">Allow</a>
      <a href="${redirectUrl.replace(/code=.*/, 'error=access_denied')}">Refuse</a>
    </html>`

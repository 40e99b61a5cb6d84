/*
 * Starts an HTTP and Socket.IO server that plays the cloud through which clients reach a hub away
 * from home. A client signs in for a token, lists its hubs and asks for a session token, which it
 * then presents on the signalling socket to open a relay. The routes and the signalling share the
 * `sessions` map: the session route fills it, the socket handlers read it. Accounts and sessions
 * live in memory and belong to one call of `startCloud`.
 */
import { createAdaptorServer } from '@hono/node-server'
import { Hono } from 'hono'
import { cors } from 'hono/cors'
import { randomUUID } from 'node:crypto'
import type { Server as HttpServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from 'socket.io'
import { Journal } from '../faults'
import {
  bodyOf,
  find,
  hostOf,
  HubError,
  listenAddress,
  allowedOrigins,
  textOf,
  type RequestContext,
  type HubEnv,
} from '../http'
import type { RunningHub } from '../server'
import {
  accountsOf,
  hubsOf,
  issueCloudToken,
  mayUse,
  readCloudToken,
  type CloudAccount,
} from './accounts'
import { signalling, type RelaySession } from './signalling'

interface CloudConfig {
  mode: string
  local: { apiUrl: string; wsUrl: string }
  cloud: { apiUrl: string; wsUrl: string }
}

export interface RunningCloud {
  url: string
  /**
   * Returns the `/config.json` with which a client connects through this service. `host` is the
   * host name of the service, as the client sees it.
   */
  config: (host?: string) => CloudConfig
  journal: Journal
  /** Closes all open relays, as a hub does when it restarts. */
  dropRelays: () => Promise<void>
  /**
   * Closes the signalling sockets, as a change of network does. Relays that are already open stay
   * connected.
   */
  dropSignalling: () => void
  stop: () => Promise<void>
}

/**
 * Starts a simulated cloud service, through which clients can reach `hub` and, if it is given,
 * `cabin`.
 */
export async function startCloud(
  hub: RunningHub,
  port = 0,
  cabin?: RunningHub,
  forNetwork = false,
): Promise<RunningCloud> {
  // This copy is made once, at the start. Accounts registered later are added here and do not
  // become users of the hub.
  const accounts = accountsOf(hub.home)
  // The list is built anew for each request, so `lastSeen` counts back from now.
  const hubsFor = ({ id }: CloudAccount) =>
    hubsOf(hub.home, accounts, Boolean(cabin)).filter((item) => mayUse(item, id))
  const sessions = new Map<string, RelaySession>()
  const journal = new Journal()
  const hubUrlAt = (host: string) => `http://${host}:${hub.port}`
  // Clients request some paths with the prefix `/api` and others without it. So the prefix is
  // removed before the path is compared with the routes.
  const app = new Hono<HubEnv>({
    // Repeated prefixes are removed too: `/api/api/hub` becomes `/hub`. A path such as `/apis`
    // stays as it is, because the pattern needs a slash after `/api`.
    getPath: ({ url }) => new URL(url).pathname.replace(/^(\/api)+\//, '/'),
  })

  app.use(
    cors({
      // With null, the response carries no header that allows the origin, so a browser withholds
      // it from the page.
      origin: (origin, call) =>
        allowedOrigins.test(origin) || origin === hubUrlAt(hostOf(call)) ? origin : null,
    }),
  )
  // Registered before the routes so that it wraps them. The status is known only after `next()`,
  // and for a thrown error it is that of the response from `onError`. Preflight requests are
  // answered by the CORS handler above and do not get here.
  app.use(async (call, next) => {
    await next()
    const { method, url } = call.req
    // Taken from the full URL, so the journal keeps the `/api` prefix and the query, which the
    // routes do not see: `/api/hub?x=1` stays whole.
    const path = url.slice(new URL(url).origin.length)
    const headers = call.req.header()
    journal.add({ method, path, headers, body: undefined, status: call.res.status })
  })
  app.onError((error) => {
    if (error instanceof HubError) {
      return Response.json({ error: error.message }, { status: error.status })
    }
    // Other errors are unexpected: the details go to the console, and the client gets only a
    // general message.
    console.error('[Cloud]', error)
    return Response.json({ error: 'The cloud service stumbled' }, { status: 500 })
  })

  app.post('/oauth2/token', async (call) => {
    const body = await bodyOf(call)
    if (body.grant_type !== 'password') throw new HubError(400, 'Unsupported grant type')
    return call.json(tokensOf(signIn(accounts, textOf(body, 'username'), textOf(body, 'password'))))
  })
  app.get('/oauth2/userinfo', (call) => call.json(publicAccount(accountOf(call, accounts))))
  // This route and `/auth/register` must stay above `/auth/:provider`, which would otherwise match
  // them with `me` or `register` as the provider.
  app.get('/auth/me', (call) =>
    call.json({ ...publicAccount(accountOf(call, accounts)), role: 'resident' }),
  )
  app.post('/auth/register', async (call) => {
    const body = await bodyOf(call)
    const email = textOf(body, 'email').trim()
    const password = textOf(body, 'password')
    if (password.length < 8) throw new HubError(400, 'Password must be at least 8 characters')
    if (accounts.some((account) => isSameEmail(account.email, email))) {
      throw new HubError(409, 'This user already exists')
    }
    const name = typeof body.name === 'string' && body.name ? body.name : email
    // Without `hubUserId` and with a random id, the account matches no owner or share, so its list
    // of hubs is empty and it cannot get a relay session.
    const account: CloudAccount = { id: randomUUID(), email, name, password }
    accounts.push(account)
    return call.json({ user: publicAccount(account) }, 201)
  })

  // Simulates the sign-in with another provider: its page, and the redirect back to the client.
  app.get('/auth/:provider', (call) => call.html(providerPage))
  app.post('/auth/:provider', async (call) => {
    const { email, password } = (await call.req.parseBody()) as Record<string, string>
    const tokens = tokensOf(signIn(accounts, email ?? '', password ?? ''))
    const query = new URLSearchParams({
      accessToken: tokens.access_token,
      refreshToken: tokens.refresh_token,
    })
    // The redirect leads to the hub's port, not to that of this service, and hands over the tokens
    // in the query.
    return call.redirect(`${hubUrlAt(hostOf(call))}/auth/callback?${query}`)
  })

  app.get('/hub', (call) => call.json(hubsFor(accountOf(call, accounts))))
  app.post('/webrtc/session', async (call) => {
    const account = accountOf(call, accounts)
    const hubId = textOf(await bodyOf(call), 'hubId')
    const requestedHub = hubsFor(account).find((item) => item.hubId === hubId)
    // A hub that exists but is not shared with the account gets the same answer as an unknown one.
    // The relay acts as a hub user, so an account without one is refused as well.
    if (!requestedHub || !account.hubUserId) throw new HubError(404, 'Hub not found')
    // Signalling relies on this check: the cabin is online only if `cabin` was given, so `cabin!`
    // below is defined for every session stored here.
    if (requestedHub.status !== 'online') throw new HubError(409, 'This hub is offline')
    const sessionToken = randomUUID()
    sessions.set(sessionToken, { hubId, accountId: account.id, hubUserId: account.hubUserId })
    return call.json({ sessionToken, iceServers: [] })
  })
  // Has to be the last route, as it matches every path and method. Requests meant for the hub
  // itself end here, since they have to go through a relay.
  app.all('*', () => {
    throw new HubError(503, 'Your hub is not connected')
  })

  // The server is created without listening yet, so that Socket.IO can attach to it and share its
  // port.
  const server = createAdaptorServer({ fetch: app.fetch }) as HttpServer
  const io = new Server(server, { cors: { origin: allowedOrigins } })
  const relays = signalling(io, (hubId) => (hubId === hub.home.hubId ? hub : cabin!), sessions)
  await new Promise<void>((resolve, reject) => {
    // Without this, a port already in use would leave the promise pending instead of making
    // `startCloud` fail.
    server.once('error', reject)
    server.listen(port, listenAddress(forNetwork), resolve)
  })
  // With port 0 the system picks a free port, which can be read only once the server listens.
  const ownPort = (server.address() as AddressInfo).port

  return {
    url: `http://localhost:${ownPort}`,
    config: (host = 'localhost') => ({
      mode: 'cloud',
      local: { apiUrl: '/api', wsUrl: `ws://${host}:${hub.port}` },
      cloud: { apiUrl: `http://${host}:${ownPort}/api`, wsUrl: `ws://${host}:${ownPort}` },
    }),
    journal,
    dropRelays: relays.drop,
    // Closing the transport looks like a lost connection to the clients, so they reconnect by
    // themselves. After `disconnect()` they would not.
    dropSignalling: () => io.sockets.sockets.forEach(({ conn }) => conn.close()),
    async stop() {
      // Relays are peer connections of their own, which closing the sockets would leave open. The
      // hubs keep running.
      await relays.drop()
      await io.close()
      // Idle keep-alive connections would otherwise keep the server from closing fully.
      server.closeAllConnections()
    },
  }
}

/**
 * Only `other` is trimmed, so the stored address goes first and the typed one second.
 */
const isSameEmail = (one: string, other: string) => one.toLowerCase() === other.trim().toLowerCase()

function signIn(accounts: CloudAccount[], email: string, password: string): CloudAccount {
  const account = accounts.find((item) => isSameEmail(item.email, email))
  if (!account || account.password !== password) {
    throw new HubError(401, 'Invalid email or password')
  }
  return account
}

/**
 * A missing header counts as an invalid token and leads to 401.
 */
function accountOf(call: Pick<RequestContext, 'req'>, accounts: CloudAccount[]): CloudAccount {
  const id = readCloudToken(call.req.header('Authorization')?.replace(/^Bearer /, ''))
  if (!id) throw new HubError(401, 'Please sign in')
  return find(accounts, id, 'Account')
}

/**
 * Keeps the password and `hubUserId` out of responses.
 */
const publicAccount = ({ id, email, name }: CloudAccount) => ({ id, email, name })

/**
 * Both tokens are of the same kind and differ only in their life: 24 hours and 90 days.
 */
const tokensOf = (account: CloudAccount) => ({
  access_token: issueCloudToken(account),
  refresh_token: issueCloudToken(account, 90 * 24 * 3600),
  token_type: 'Bearer',
})

/**
 * The form has no `action`, so it posts to the address of the page, which is the POST route of the
 * same provider.
 */
const providerPage = `<!doctype html>
<title>Sign in</title>
<form method="post">
  <input name="email" type="email" placeholder="E-mail" required />
  <input name="password" type="password" placeholder="Password" required />
  <button>Continue</button>
</form>`

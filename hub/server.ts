/*
 * Builds a hub from an HTTP server, Socket.IO and a home, and returns it once it is listening. The
 * features first register routes, socket handlers and timers on the shared `hub` object. The
 * routes are mounted after that, because Hono copies the routes of a sub-app at the moment of
 * mounting. An API request passes the CORS step, the restart check, and the step for faults and
 * the journal. It then needs a valid token, unless a file route or public route answers it first.
 * `stop` ends the timers before it closes the connections.
 */
import { createAdaptorServer } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { compress } from 'hono/compress'
import { EventEmitter } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import type { Server as HttpServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Server } from 'socket.io'
import { features } from './features'
import { Faults, Journal } from './faults'
import { createHome, type Home, type HomeOptions } from './home/home'
import {
  type RequestContext,
  hostOf,
  HubError,
  type HubEnv,
  listenAddress,
  allowedOrigins,
} from './http'
import type { Hub, HubSocket, SocketHandler } from './hub'
import { credentialOf } from './sessions'

export interface HubOptions extends HomeOptions {
  /** 0 chooses a free port. */
  port?: number
  /** Lets other devices in the network connect as well. */
  forNetwork?: boolean
  /** Additional KNX telegrams per second, for performance measurements. */
  busLoad?: number
  /** Returns the content of `/config.json` for a page that was opened at this host name. */
  config?: (port: number, host: string) => object
}

export interface RunningHub {
  port: number
  url: string
  home: Home
  hub: Hub
  journal: Journal
  faults: Faults
  /** Closes all live connections. Clients reconnect, unless `faults.refuseSockets` is set. */
  dropSockets: () => void
  stop: () => Promise<void>
}

const RESTART = { after: 300, takes: 1500 }
const dist = fileURLToPath(new URL('../dist', import.meta.url))

/** Starts a hub. Several hubs can run in one process, each with a home of its own. */
export async function startHub(options: HubOptions = {}): Promise<RunningHub> {
  const app = new Hono<HubEnv>()
  const api = new Hono<HubEnv>()
  const publicApi = new Hono<HubEnv>()
  const files = new Hono<HubEnv>()
  const journal = new Journal()
  const faults = new Faults()
  const home = createHome(options)
  const timers = new Set<NodeJS.Timeout>()
  const server = createAdaptorServer({ fetch: app.fetch }) as HttpServer
  // Socket.IO shares the server and port of the HTTP routes. One message may have up to 20 million
  // bytes.
  const io = new Server(server, { cors: { origin: allowedOrigins }, maxHttpBufferSize: 20e6 })
  const socketHandlers: [string, SocketHandler][] = []
  const connectHandlers: ((socket: HubSocket) => void)[] = []
  const stopHandlers: (() => void)[] = []
  // Can be called only while the server is listening, because `address()` returns null before
  // that.
  const port = () => (server.address() as AddressInfo).port

  const hub: Hub = {
    api,
    publicApi,
    files,
    home,
    io,
    port,
    journal,
    faults,
    simulateActivity: options.simulateActivity ?? true,
    busLoad: options.busLoad ?? 0,
    emit: (event, payload) => io.emit(event, faults.reduce(payload, event)),
    // Builds the payload for each socket separately, so users can get different content for one
    // event. For a wall panel, the user is null.
    emitPerUser(event, payloadFor) {
      for (const socket of io.sockets.sockets.values() as Iterable<HubSocket>) {
        socket.emit(event, faults.reduce(payloadFor(socket.data.user), event))
      }
    },
    emitTo: (room, event, payload) => io.to(room).emit(event, faults.reduce(payload, event)),
    internalEvents: new EventEmitter(),
    onSocket: (event, handler) => socketHandlers.push([event, handler]),
    onConnect: (handler) => connectHandlers.push(handler),
    every: (ms, run) => timers.add(setInterval(run, ms)),
    // The timer leaves the set before it runs, so the set doesn't grow with finished timers. The
    // timers of `every` stay in it until the hub stops.
    after(ms, run) {
      const timer = setTimeout(() => {
        timers.delete(timer)
        run()
      }, ms)
      timers.add(timer)
    },
    // Simulates a restart: calls are still answered for 300 ms, then the sockets are closed, and
    // API calls get a 503 until 1800 ms after the start. The home keeps its state.
    restart() {
      hub.after(RESTART.after, () => {
        isRestarting = true
        dropSockets()
      })
      hub.after(RESTART.after + RESTART.takes, () => (isRestarting = false))
    },
    onStop: (run) => stopHandlers.push(run),
  }
  // `hub` uses this variable and `dropSockets` before their declarations. That works because its
  // functions are called later, when the features run or a timer fires.
  let isRestarting = false
  // Closes the transport below Socket.IO, as a broken network does. After a regular disconnect by
  // the server, clients wouldn't reconnect.
  const dropSockets = () => io.sockets.sockets.forEach((socket) => socket.conn.close())

  io.use((socket, next) => {
    const { token, deviceId } = socket.handshake.auth as { token?: string; deviceId?: string }
    const credential = credentialOf(home, token)
    // A client gets the same error in all three cases, so it can't tell a restart from an invalid
    // token.
    if (isRestarting || faults.refuseSockets || !credential) return next(new Error('Unauthorized'))
    socket.data = { ...credential, deviceId: String(deviceId ?? '') }
    next()
  })
  io.on('connection', (raw) => {
    const socket = raw as HubSocket
    const { user, panelId } = socket.data
    // `emitTo` reaches all connections of one user or panel through these rooms.
    void socket.join(user ? `user:${user.id}` : `panel:${panelId}`)
    for (const [event, handler] of socketHandlers) {
      // Clients may omit the callback, so handlers get an empty function and can answer without a
      // check. An error in a handler is logged here, as it would otherwise be uncaught.
      socket.on(event, (payload: unknown, answer?: (reply: unknown) => void) => {
        try {
          handler(payload as never, socket, answer ?? (() => {}))
        } catch (error) {
          console.error(`[Hub] ${event}:`, error)
        }
      })
    }
    connectHandlers.forEach((handler) => handler(socket))
  })

  // Has to be registered before the features, because Hono runs handlers in the order of
  // registration. It covers `api`, but not `files` and `publicApi`, which are mounted before it.
  api.use(async (call, next) => {
    const token = call.req.header('Authorization')?.replace(/^Bearer /, '')
    const credential = credentialOf(home, token)
    if (!credential) throw new HubError(401, 'Please sign in')
    call.set('user', credential.user)
    call.set('panelId', credential.panelId)
    await next()
  })
  for (const feature of features) feature(hub)

  app.use(corsForOtherOrigins)
  app.use('/api/*', async (call, next) => {
    if (isRestarting) return call.json({ error: 'The hub is starting' }, 503)
    await next()
  })
  app.use('/api/*', async (call, next) => {
    const { method } = call.req
    const path = call.req.url.slice(new URL(call.req.url).origin.length)
    // Hono keeps the text that is read here, so the routes can still parse the body.
    const body = await journalBody(call)
    const matchingFaults = faults.take(method, path)
    // The delays of several faults add up, so 200 and 300 give 500 ms. After that, the request
    // waits until each `held` promise is fulfilled.
    const delay = matchingFaults.reduce((sum, fault) => sum + (fault.delay ?? 0), 0)
    if (delay) await new Promise((resolve) => setTimeout(resolve, delay))
    await Promise.all(matchingFaults.map(({ held }) => held))
    const createResponse = matchingFaults.find((fault) => fault.answer)?.answer
    // An answer from a fault replaces the route, so the route doesn't run and changes nothing in
    // the home.
    if (createResponse) call.res = createResponse()
    else await next()
    // Passing the old response as the second argument keeps its status and headers.
    if (faults.omittedFields(method, path).length > 0)
      call.res = Response.json(faults.reduce(await call.res.json(), method, path), call.res)
    const { confirmation } = matchingFaults.find((fault) => fault.confirmation !== undefined) ?? {}
    if (confirmation !== undefined && call.res.ok) call.res = new Response(confirmation)
    // The route has run by now, so its changes remain although the client gets a 504, as when a
    // response is lost on its way.
    if (matchingFaults.some(({ isLost }) => isLost)) call.res = new Response(null, { status: 504 })
    // Comes last, so the journal has the status that the client gets. That includes errors, which
    // Hono has turned into responses by now.
    journal.add({ method, path, headers: call.req.header(), body, status: call.res.status })
  })
  // The files are served with and without `/api`. Without it, they bypass the restart check and
  // the journal.
  app.route('/', files)
  app.route('/api', files)
  app.route('/api', publicApi)
  app.route('/api', api)
  // Without this route, an unknown GET call would get the page of the client instead of an error
  // in JSON.
  app.all('/api/*', () => {
    throw new HubError(404, 'There is no such call')
  })
  // The files in `assets/` get new names in each build. All others keep their names, so browsers have
  // to check for new ones. Otherwise they would start an old build for days after an update.
  app.use(async (call, next) => {
    await next()
    if (!call.req.path.startsWith('/assets/')) call.header('Cache-Control', 'no-cache')
  })
  app.get('/config.json', (call) =>
    call.json((options.config ?? localConfig)(port(), hostOf(call))),
  )
  // Removes `config.json` from the files that the service worker caches. The configuration can
  // differ at each start of the hub, and with an old one, the client would look for the hub at the
  // wrong address.
  app.get('/sw.js', (call) => {
    const worker = readFileSync(join(dist, 'sw.js'), 'utf8')
    // Also removes the comma after the entry, so the list stays valid:
    // `{url:"config.json",revision:"1"},` disappears completely.
    const body = worker.replace(/\{url:"config\.json"[^}]*\},?/, '')
    return call.body(body, 200, { 'Content-Type': 'text/javascript' })
  })
  app.use('/assets/*', compress())
  if (existsSync(dist)) app.use('*', serveStatic({ root: relative(process.cwd(), dist) || '.' }))
  // A missing asset has to give a 404. Otherwise the route below would return HTML where the
  // browser expects a script or style.
  app.get('/assets/*', (call) => call.notFound())
  app.get('*', (call) => {
    const page = join(dist, 'index.html')
    if (!existsSync(page)) return call.text('The client has not been built: npm run build', 503)
    return call.html(readFileSync(page, 'utf8'))
  })
  const onError = (error: Error, call: RequestContext) => {
    // The message of a `HubError` is meant for the client. Other errors are logged, and the client
    // gets just a general message.
    if (error instanceof HubError) {
      return Response.json({ error: error.message }, { status: error.status })
    }
    console.error(`[Hub] ${call.req.method} ${call.req.path}:`, error)
    return Response.json({ error: 'The hub stumbled over this request' }, { status: 500 })
  }
  app.onError(onError)

  // If the port is in use, the error event rejects this promise, and so `startHub` fails instead
  // of waiting forever.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(options.port ?? 0, listenAddress(options.forNetwork), resolve)
  })
  home.start(hub, hub.simulateActivity)

  return {
    port: port(),
    url: `http://localhost:${port()}`,
    home,
    hub,
    journal,
    faults,
    dropSockets,
    async stop() {
      // In Node.js, `clearInterval` also clears the timeouts that `after` has set.
      timers.forEach((timer) => clearInterval(timer))
      stopHandlers.forEach((run) => run())
      const closed = io.close()
      // `io.close()` waits until all open requests have ended, so end them now.
      server.closeAllConnections()
      await closed
    },
  }
}

export const localConfig = (port: number) => ({
  mode: 'local',
  local: { apiUrl: '/api', wsUrl: `ws://localhost:${port}` },
  cloud: { apiUrl: `http://localhost:3002/api`, wsUrl: 'ws://localhost:3002' },
})

async function journalBody(call: RequestContext): Promise<unknown> {
  if (['GET', 'HEAD'].includes(call.req.method)) return undefined
  // Skips uploads such as pictures, which would be useless in the journal as text.
  if (!/json|text/.test(call.req.header('Content-Type') ?? '')) return undefined
  const text = await call.req.text()
  try {
    return text ? JSON.parse(text) : undefined
  } catch {
    return text
  }
}

/**
 * Lets clients from another origin read responses: the native phone and desktop apps, and clients
 * from another port of this computer.
 */
async function corsForOtherOrigins(call: RequestContext, next: () => Promise<void>) {
  const origin = call.req.header('Origin')
  if (!origin || !allowedOrigins.test(origin)) return next()
  const headers = {
    'Access-Control-Allow-Origin': origin,
    'Access-Control-Allow-Headers': call.req.header('Access-Control-Request-Headers') ?? '*',
    'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE',
    Vary: 'Origin',
  }
  // Answers a preflight request before the sign-in check, because browsers send it without the
  // token.
  if (call.req.method === 'OPTIONS') return new Response(null, { status: 204, headers })
  await next()
  for (const [name, value] of Object.entries(headers)) call.res.headers.set(name, value)
}

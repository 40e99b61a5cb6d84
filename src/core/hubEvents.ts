import { computed, getCurrentScope, onScopeDispose, shallowReactive } from 'vue'

/*
 * The handlers for the hub's live events. They don't belong to one connection: they can be
 * registered before the first connect, and still work after a reconnect. Events arrive over the
 * socket or over the relay's status channel.
 */

type Handler = (payload: never, ...rest: never[]) => void

const handlers = new Map<string, Set<Handler>>()
const connectHandlers = new Set<() => void>()
const openLinks = shallowReactive(new Set<string>())

/**
 * Queued events that are older than this are dropped: a call that began a minute ago must not ring
 * now.
 */
const MAX_QUEUE_AGE_MS = 60_000
const queuedNames = new Set<string>()
let queuedEvents: { name: string; args: unknown[]; at: number }[] = []

/** True while live events reach this client, over the socket or the relay. */
export const hubOnline = computed(() => openLinks.size > 0)

/**
 * Calls the handler for each event of this name. A handler that is registered within a component,
 * composable or store is removed when the component is unmounted or the store is disposed. The
 * returned function removes it earlier.
 */
export function onHubEvent<P>(name: string, handler: (payload: P) => void): () => void {
  const set = handlers.get(name) ?? new Set()
  handlers.set(name, set)
  // Wait until the running code has registered all of its handlers, then deliver the queued events
  // in the order in which they arrived. Otherwise the first handler would get all of its events
  // before the next handler is registered.
  if (queuedEvents.length > 0) queueMicrotask(deliverQueued)
  return addHandler(set, handler as Handler)
}

/**
 * Calls the handler after each connect and reconnect to the hub. Use it to load data again that may
 * have changed while there was no connection.
 */
export function onHubConnect(handler: () => void): () => void {
  return addHandler(connectHandlers, handler)
}

/**
 * Queues events of these names until the first handler is registered. Use it for events that the
 * hub sends only once, and that may arrive while the code that handles them is still loading.
 */
export function queueUntilHandled(...names: string[]): void {
  for (const name of names) queuedNames.add(name)
}

export function dispatchHubEvent(name: string, ...args: unknown[]): void {
  if (deliver(name, args) || !queuedNames.has(name)) return
  queuedEvents = [...recentEvents(), { name, args, at: Date.now() }]
}

const recentEvents = () => queuedEvents.filter(({ at }) => Date.now() - at < MAX_QUEUE_AGE_MS)

function deliverQueued() {
  queuedEvents = recentEvents().filter(({ name, args }) => !deliver(name, args))
}

/** Calls all handlers of an event. Returns false if there are none. */
function deliver(name: string, args: unknown[]): boolean {
  const listeners = [...(handlers.get(name) ?? [])]
  for (const handler of listeners) {
    runSafely(name, () => (handler as (...args: unknown[]) => void)(...args))
  }
  return listeners.length > 0
}

export function setHubLink(link: 'socket' | 'relay', isUp: boolean): void {
  if (!isUp) openLinks.delete(link)
  else {
    openLinks.add(link)
    for (const handler of [...connectHandlers]) runSafely('connect', handler)
  }
}

/**
 * Adds a handler and returns a function that removes it. If this is called within a component or
 * store, the handler is also removed when the component is unmounted or the store is disposed.
 */
export function addHandler<H>(set: Set<H>, handler: H): () => void {
  set.add(handler)
  const removeHandler = () => {
    set.delete(handler)
  }
  if (getCurrentScope()) onScopeDispose(removeHandler)
  return removeHandler
}

/** If one handler throws, the others must still be called. */
function runSafely(name: string, run: () => void) {
  try {
    run()
  } catch (error) {
    console.error(`[HubEvents] A listener of ${name} failed:`, error)
  }
}

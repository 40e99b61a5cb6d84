import { computed, getCurrentScope, onScopeDispose, shallowReactive } from 'vue'

/*
 * Listeners belong to the concern that listens, not to one connection: they may be registered
 * before the first connect and hear every later one. The socket and the relay's status channel
 * both deliver here.
 */

type Handler = (payload: never, ...rest: never[]) => void

const handlers = new Map<string, Set<Handler>>()
const connectHandlers = new Set<() => void>()
const links = shallowReactive(new Set<string>())

/** An event that has waited longer is no longer of interest to anybody. */
const KEPT_MS = 60_000
const toldOnce = new Set<string>()
let early: { name: string; args: unknown[]; at: number }[] = []

/** True while live events reach this client, over whichever road. */
export const hubOnline = computed(() => links.size > 0)

/**
 * Hears an event of the hub on every connection. Inside a component, composable or store it ends
 * with that; the returned function ends it earlier.
 */
export function onHubEvent<P>(name: string, handler: (payload: P) => void): () => void {
  const set = handlers.get(name) ?? new Set()
  handlers.set(name, set)
  // Those who listen together hear what was early in its own order.
  if (early.length > 0) queueMicrotask(deliverEarly)
  return register(set, handler as Handler)
}

/** Hears each time live events begin to arrive: the moment to re-read what may have changed. */
export function onHubConnect(handler: () => void): () => void {
  return register(connectHandlers, handler)
}

/**
 * For events that are told once, and may come while their listeners are still being loaded: they
 * wait for the first one.
 */
export function keepEarly(...names: string[]): void {
  for (const name of names) toldOnce.add(name)
}

export function dispatchHubEvent(name: string, ...args: unknown[]): void {
  if (deliver(name, args) || !toldOnce.has(name)) return
  early = [...recent(), { name, args, at: Date.now() }]
}

const recent = () => early.filter(({ at }) => Date.now() - at < KEPT_MS)

function deliverEarly() {
  early = recent().filter(({ name, args }) => !deliver(name, args))
}

/** Answers whether anybody listens. */
function deliver(name: string, args: unknown[]): boolean {
  const listeners = [...(handlers.get(name) ?? [])]
  for (const handler of listeners) {
    guarded(name, () => (handler as (...args: unknown[]) => void)(...args))
  }
  return listeners.length > 0
}

export function setHubLink(link: 'socket' | 'relay', up: boolean): void {
  if (!up) links.delete(link)
  else {
    links.add(link)
    for (const handler of [...connectHandlers]) guarded('connect', handler)
  }
}

/** Whoever listens within a scope stops with it. */
export function register<H>(set: Set<H>, handler: H): () => void {
  set.add(handler)
  const off = () => {
    set.delete(handler)
  }
  if (getCurrentScope()) onScopeDispose(off)
  return off
}

/** One listener that stumbles over a payload must not keep the others from hearing it. */
function guarded(name: string, run: () => void) {
  try {
    run()
  } catch (error) {
    console.error(`[HubEvents] A listener of ${name} failed:`, error)
  }
}

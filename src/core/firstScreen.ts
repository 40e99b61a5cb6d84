import { defineAsyncComponent, readonly, ref, type Component } from 'vue'
import { within } from './async'

const HEAD_START_MS = 1000
/** A hub that takes longer to answer keeps nothing else waiting. */
const ANSWER_MS = 5_000

let shown = Promise.resolve()
const stands = ref(true)
const reads = new Set<Promise<unknown>>()

/** Gives the first screen a head start. Without this call, as in tests, nothing waits. */
export function beginFirstScreen() {
  stands.value = false
  // What took long until now will take long from here on.
  const headStart = Math.max(HEAD_START_MS, 2 * performance.now())
  shown = pause(headStart)
    .then(() => within(ANSWER_MS, nothingIsRead()))
    .then(() => {
      stands.value = true
    })
}

/** The first screen isn't there while it waits for the hub, nor before what came has been drawn. */
async function nothingIsRead() {
  do {
    await Promise.allSettled(reads)
    await idle()
  } while (reads.size > 0)
}

/** What is read before the first screen stands belongs to it. */
export function readForScreen<T>(read: Promise<T>): Promise<T> {
  if (stands.value) return read
  reads.add(read)
  const done = () => reads.delete(read)
  read.then(done, done)
  return read
}

const pause = (ms: number) => new Promise<void>((resolve) => window.setTimeout(resolve, ms))

// Safari hasn't got it before version 18.
const idle = () =>
  'requestIdleCallback' in window
    ? new Promise<unknown>((resolve) => requestIdleCallback(resolve, { timeout: 2000 }))
    : pause(0)

/**
 * Resolves once a slow tablet has had the time to draw its first screen. What nobody looks for in
 * the first second waits for it.
 */
export const afterFirstScreen = () => shown

/** The same, for templates. */
export const firstScreenStands = readonly(stands)

/** A part of the frame that follows when the first screen stands. */
export const laterComponent = <T extends Component>(load: () => Promise<{ default: T }>) =>
  defineAsyncComponent(() => afterFirstScreen().then(load))

import { defineAsyncComponent, readonly, ref, type Component } from 'vue'

const HEAD_START_MS = 1000

let shown = Promise.resolve()
const stands = ref(true)

/** Gives the first screen a head start. Without this call, as in tests, nothing waits. */
export function beginFirstScreen() {
  stands.value = false
  shown = new Promise<void>((resolve) => {
    // What took long until now will take long from here on.
    const headStart = Math.max(HEAD_START_MS, 2 * performance.now())
    window.setTimeout(() => {
      // Safari hasn't got it before version 18.
      if ('requestIdleCallback' in window) requestIdleCallback(() => resolve(), { timeout: 2000 })
      else resolve()
    }, headStart)
  }).then(() => {
    stands.value = true
  })
}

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

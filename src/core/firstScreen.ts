import { defineAsyncComponent, type Component } from 'vue'

const HEAD_START_MS = 1000

let shown = Promise.resolve()

/** Gives the first screen a head start. Without this call, as in tests, nothing waits. */
export function beginFirstScreen() {
  shown = new Promise((resolve) => {
    window.setTimeout(() => {
      // Safari hasn't got it before version 18.
      if ('requestIdleCallback' in window) requestIdleCallback(() => resolve(), { timeout: 2000 })
      else resolve()
    }, HEAD_START_MS)
  })
}

/**
 * Resolves once a slow tablet has had the time to draw its first screen. What nobody looks for in
 * the first second waits for it.
 */
export const afterFirstScreen = () => shown

/** A part of the frame that follows when the first screen stands. */
export const laterComponent = <T extends Component>(load: () => Promise<{ default: T }>) =>
  defineAsyncComponent(() => afterFirstScreen().then(load))

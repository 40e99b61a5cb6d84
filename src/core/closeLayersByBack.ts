import { nextTick, watch } from 'vue'
import type { Router } from 'vue-router'
import { layers } from '@/ui/layers'
import { isPageUnloading } from './pageUnloading'

/*
 * The Back button closes the topmost layer (a dialog, menu or drawer), and the page stays. Browsers
 * report a press of Back only after they have left the history entry. So the layer is closed, and
 * the browser is sent forward again without the router noticing. This way a layer needs no history
 * entry of its own.
 *
 * This doesn't work on the page with which the visit began, because Back would leave the app. While
 * a layer is open there, a second history entry of the same page is added, the spare entry
 * (`isSpare`).
 */

/**
 * How long the spare entry is kept after the last layer has closed. When a menu item opens a
 * dialog, the dialog can then use the same entry.
 */
const LINGER_MS = 500
/**
 * When the browser is loading another document, the spare entry stays for up to this time. Removing
 * it would cancel the loading.
 */
const LEAVING_MS = 60_000
/**
 * How long to wait until the browser has arrived at a history entry. Browsers sometimes lose a
 * step, and the page would then be blocked for ever.
 */
const PATIENCE_MS = 3000
/** Presses of Back that follow each other faster than this are reverted together. */
const CALM_MS = 50

/**
 * This listener is registered before the router's own, so it can keep events from the router with
 * `stopImmediatePropagation`.
 */
let onPop: (event: PopStateEvent) => void = () => {}
globalThis.addEventListener?.('popstate', (event) => onPop(event))

export function closeLayersByBack(router: Router): void {
  const { history } = router.options
  const browser = window.history

  let onSpare = false
  let lingering: ReturnType<typeof setTimeout> | undefined
  let isNavigating = false
  /**
   * Set while this module moves the browser back to the page's history entry, which the router must
   * not notice. Meanwhile a `popstate` event is a press of Back only if its position is below the
   * page's. The other events come from the moves. `at` is the position that the browser has
   * reached.
   */
  let returning: { at: number; end(): void } | undefined
  let correction: ReturnType<typeof setTimeout> | undefined
  let arrival: Promise<unknown> = Promise.resolve()
  /** Presses of Back that have closed no layer yet. */
  let presses = 0
  /**
   * The position to which the router itself is going. Its `popstate` event is not a press of Back.
   */
  let ownStep: number | undefined

  const pageAt = () => Number(history.state.position)
  const here = () => pageAt() + (onSpare ? 1 : 0)

  function returnToPage(from: number) {
    arrival = new Promise<void>((resolve) => {
      const patience = setTimeout(() => {
        resolve()
        // The step may have got lost. Repeating a step forward is safe if there is no further entry
        // ahead. Repeating a step back never is, because it could leave the page.
        const at = Number(browser.state.position)
        if (at < here() && (onSpare || !history.state.forward)) stepToPage(at)
      }, PATIENCE_MS)
      const end = () => {
        clearTimeout(patience)
        returning = undefined
        resolve()
        settle()
        void answerPresses()
      }
      returning = { at: from, end }
      stepToPage(from)
    })
  }

  function stepToPage(from: number) {
    // `history.go(0)` would reload the page.
    if (from === here()) returning?.end()
    else browser.go(here() - from)
  }

  /**
   * Called for each `popstate` event until the browser has arrived at the page's history entry.
   * Each position below the page is another press of Back.
   */
  function trackReturn(way: NonNullable<typeof returning>, position: number) {
    presses += Math.max(0, Math.min(way.at, here()) - position)
    way.at = position
    clearTimeout(correction)
    if (position === here()) return way.end()
    // Wait until the browser has settled: two steps at the same time can lead past the page, or
    // cancel each other.
    correction = setTimeout(stepToPage, CALM_MS, position)
    void answerPresses()
  }

  /** Leaves the spare entry. Has to be finished before anything else changes the history. */
  async function leaveSpare() {
    await arrival
    if (onSpare) {
      onSpare = false
      if (!returning) returnToPage(Number(browser.state.position))
    }
    await arrival
  }

  function settle() {
    clearTimeout(lingering)
    if (layers.length === 0) {
      // While another document is loading, wait: a step in the history would cancel that.
      const leave = () => void (isPageUnloading(LEAVING_MS) || returning ? settle() : leaveSpare())
      if (onSpare) lingering = setTimeout(leave, LINGER_MS)
      return
    }
    const isFirst = !history.state.back
    const isMoving = isNavigating || router.currentRoute.value.fullPath !== history.location
    if (!isFirst || isMoving || returning || onSpare) return
    browser.pushState({ ...browser.state, position: here() + 1, isSpare: true }, '')
    onSpare = true
  }
  watch(() => layers.length, settle, { flush: 'sync' })

  /**
   * Closes one layer for each press of Back. If there are more presses than layers, the rest go
   * back in the history.
   */
  async function answerPresses() {
    for (let top = layers.at(-1); presses > 0 && top; top = layers.at(-1)) {
      top.close()
      presses--
      await nextTick()
      // The layer is still open, because it is busy or asks the user first. Ignore the other
      // presses.
      if (layers.includes(top)) presses = 0
    }
    if (returning) return
    if (presses > 0) history.go(-presses)
    presses = 0
  }

  /**
   * Handles a single press of Back on the spare entry. The browser is then on the page's own entry,
   * and the spare entry is needed again only if another layer is still open.
   */
  async function answerOnPage(position: number) {
    await answerPresses()
    if (layers.length > 0) returnToPage(position)
    else onSpare = false
  }

  onPop = (event) => {
    const { state } = event
    if (typeof state?.position !== 'number') return
    const position: number = state.position
    const isOwn = position === ownStep
    ownStep = undefined

    if (returning) {
      event.stopImmediatePropagation()
      trackReturn(returning, position)
    } else if (state.isSpare && !onSpare) {
      event.stopImmediatePropagation()
      if (position < pageAt()) browser.go(-1)
      // The user pressed Forward, and the browser is on a spare entry that is no longer needed.
      // When it was added, the browser dropped the page that was ahead. So the router has to open
      // that page.
      else {
        returnToPage(position)
        void arrival.then(() => state.forward && router.push(state.forward))
      }
    } else if (position < here() && !isOwn) {
      if (layers.length > 0) {
        event.stopImmediatePropagation()
        presses = here() - position
        if (onSpare && presses === 1) return void answerOnPage(position)
        returnToPage(position)
        void answerPresses()
      } else if (onSpare) {
        event.stopImmediatePropagation()
        onSpare = false
        browser.go(-1)
      }
    }
  }

  const { go } = history
  history.go = async (delta, triggerListeners) => {
    if (onSpare || returning) await leaveSpare()
    ownStep = pageAt() + delta
    go(delta, triggerListeners)
  }
  router.beforeResolve(async () => {
    isNavigating = true
    if (onSpare || returning) await leaveSpare()
  })
  const goOn = () => {
    isNavigating = false
    void nextTick(settle)
  }
  router.afterEach((_to, _from, failure) => {
    // The router has opened another page while the browser was still moving. Positions below that
    // page then come from the move, not from presses of Back.
    if (returning && !failure) returning.at = Number.NEGATIVE_INFINITY
    goOn()
  })
  router.onError(goOn)

  // The page was reloaded while a layer was open, so the browser is still on the spare entry.
  if (browser.state?.isSpare) {
    history.state.position = pageAt() - 1
    returnToPage(pageAt() + 1)
  }
}

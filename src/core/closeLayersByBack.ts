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
 * The page with which the visit began is an exception, because Back would leave the app there. So
 * while a layer is open on that page, a second history entry of the same page is added, the spare
 * entry (`isSpare`).
 */

/**
 * How long the spare entry is kept after the last layer has closed. When a menu item opens a
 * dialog, the dialog can then use the same entry.
 */
const KEEP_SPARE_MS = 500
/**
 * When the browser is loading another document, the spare entry stays for up to this time. Removing
 * it would cancel the loading.
 */
const UNLOAD_TIMEOUT_MS = 60_000
/**
 * How long to wait for the browser to arrive at a history entry after `history.go`. Before the
 * router opens another page, it waits for this arrival. Browsers sometimes ignore `history.go`, and
 * without this limit the router would then wait for ever.
 */
const ARRIVAL_TIMEOUT_MS = 3000
/**
 * While the browser is being sent forward again, the user may press Back several more times. When
 * no press has followed for this time, a single `history.go` reverts them all.
 */
const SETTLE_MS = 50

/**
 * This listener is registered before the router's own, so it can keep events from the router with
 * `stopImmediatePropagation`.
 */
let handlePopState: (event: PopStateEvent) => void = () => {}
globalThis.addEventListener?.('popstate', (event) => handlePopState(event))

export function closeLayersByBack(router: Router): void {
  const { history } = router.options
  const browser = window.history

  let isOnSpare = false
  let removalTimer: ReturnType<typeof setTimeout> | undefined
  let isNavigating = false
  /**
   * Set while this module moves the browser back to the page's history entry, which the router must
   * not notice. `at` is the position that the browser has reached. Most `popstate` events are then
   * caused by the move itself. Only an event with a position below the page's counts as a press of
   * Back.
   */
  let returnMove: { at: number; end(): void } | undefined
  let correctionTimer: ReturnType<typeof setTimeout> | undefined
  let arrival: Promise<unknown> = Promise.resolve()
  /** The number of presses of Back that haven't closed a layer yet. */
  let presses = 0
  /**
   * The position to which the router itself is moving the browser. The `popstate` event for this
   * position is not a press of Back.
   */
  let routerPosition: number | undefined

  const pagePosition = () => Number(history.state.position)
  const expectedPosition = () => pagePosition() + (isOnSpare ? 1 : 0)

  function returnToPage(from: number) {
    arrival = new Promise<void>((resolve) => {
      const timeout = setTimeout(() => {
        resolve()
        // The browser may have ignored `history.go`. Call it again, but only if it leads forward to
        // the last history entry. If the first call takes effect after all, the second one then has
        // nowhere to go. With two calls that lead back, the browser could leave the page.
        const at = Number(browser.state.position)
        if (at < expectedPosition() && (isOnSpare || !history.state.forward)) stepToPage(at)
      }, ARRIVAL_TIMEOUT_MS)
      const end = () => {
        clearTimeout(timeout)
        returnMove = undefined
        resolve()
        updateSpareEntry()
        void handlePresses()
      }
      returnMove = { at: from, end }
      stepToPage(from)
    })
  }

  function stepToPage(from: number) {
    // `history.go(0)` would reload the page.
    if (from === expectedPosition()) returnMove?.end()
    else browser.go(expectedPosition() - from)
  }

  /**
   * Called for each `popstate` event until the browser has arrived at the page's history entry.
   * Positions below the page's count as further presses of Back.
   */
  function trackReturn(move: NonNullable<typeof returnMove>, position: number) {
    presses += Math.max(0, Math.min(move.at, expectedPosition()) - position)
    move.at = position
    clearTimeout(correctionTimer)
    if (position === expectedPosition()) return move.end()
    // Wait until no more `popstate` events arrive. If `history.go` is called while the browser is
    // still moving, both moves together can lead past the page, or cancel each other.
    correctionTimer = setTimeout(stepToPage, SETTLE_MS, position)
    void handlePresses()
  }

  /**
   * Moves the browser from the spare entry back to the page's own entry. The router has to wait for
   * this before it opens another page or goes back in the history.
   */
  async function leaveSpare() {
    await arrival
    if (isOnSpare) {
      isOnSpare = false
      if (!returnMove) returnToPage(Number(browser.state.position))
    }
    await arrival
  }

  function updateSpareEntry() {
    clearTimeout(removalTimer)
    if (layers.length === 0) {
      // If another document is loading, try again later, because `history.go` would cancel the
      // loading.
      const removeSpareEntry = () =>
        void (isPageUnloading(UNLOAD_TIMEOUT_MS) || returnMove ? updateSpareEntry() : leaveSpare())
      if (isOnSpare) removalTimer = setTimeout(removeSpareEntry, KEEP_SPARE_MS)
      return
    }
    const isFirst = !history.state.back
    const isMoving = isNavigating || router.currentRoute.value.fullPath !== history.location
    if (!isFirst || isMoving || returnMove || isOnSpare) return
    browser.pushState({ ...browser.state, position: expectedPosition() + 1, isSpare: true }, '')
    isOnSpare = true
  }
  watch(() => layers.length, updateSpareEntry, { flush: 'sync' })

  /**
   * Closes one layer for each press of Back. If there are more presses than layers, the rest go
   * back in the history.
   */
  async function handlePresses() {
    for (let top = layers.at(-1); presses > 0 && top; top = layers.at(-1)) {
      top.close()
      presses--
      await nextTick()
      // If the layer is still open, it is busy or has asked the user for confirmation. Ignore the
      // remaining presses then.
      if (layers.includes(top)) presses = 0
    }
    if (returnMove) return
    if (presses > 0) history.go(-presses)
    presses = 0
  }

  /**
   * Handles a single press of Back on the spare entry. The press has already moved the browser to
   * the page's own entry. The browser stays there, unless another layer is still open and needs the
   * spare entry.
   */
  async function handlePressOnSpare(position: number) {
    await handlePresses()
    if (layers.length > 0) returnToPage(position)
    else isOnSpare = false
  }

  handlePopState = (event) => {
    const { state } = event
    if (typeof state?.position !== 'number') return
    const position: number = state.position
    const isRouterMove = position === routerPosition
    routerPosition = undefined

    if (returnMove) {
      event.stopImmediatePropagation()
      trackReturn(returnMove, position)
    } else if (state.isSpare && !isOnSpare) {
      event.stopImmediatePropagation()
      if (position < pagePosition()) browser.go(-1)
      // The user has pressed Forward to open the next page, but has reached an old spare entry.
      // When that entry was added, the browser removed the next page from its history. So the
      // router has to open the page here.
      else {
        returnToPage(position)
        void arrival.then(() => state.forward && router.push(state.forward))
      }
    } else if (position < expectedPosition() && !isRouterMove) {
      if (layers.length > 0) {
        event.stopImmediatePropagation()
        presses = expectedPosition() - position
        if (isOnSpare && presses === 1) return void handlePressOnSpare(position)
        returnToPage(position)
        void handlePresses()
      } else if (isOnSpare) {
        event.stopImmediatePropagation()
        isOnSpare = false
        browser.go(-1)
      }
    }
  }

  const { go } = history
  history.go = async (delta, triggerListeners) => {
    if (isOnSpare || returnMove) await leaveSpare()
    routerPosition = pagePosition() + delta
    go(delta, triggerListeners)
  }
  router.beforeResolve(async () => {
    isNavigating = true
    if (isOnSpare || returnMove) await leaveSpare()
  })
  const goOn = () => {
    isNavigating = false
    void nextTick(updateSpareEntry)
  }
  router.afterEach((_to, _from, failure) => {
    // The router opened another page while the browser was still being sent back to the old one.
    // The next `popstate` belongs to that move. With `at` at minus infinity, `trackReturn` doesn't
    // count the event as a press of Back.
    if (returnMove && !failure) returnMove.at = Number.NEGATIVE_INFINITY
    goOn()
  })
  router.onError(goOn)

  // The page was reloaded while a layer was open, so the browser is still on the spare entry. The
  // layer is gone now, so return to the page's own entry.
  if (browser.state?.isSpare) {
    history.state.position = pagePosition() - 1
    returnToPage(pagePosition() + 1)
  }
}

import { nextTick, watch } from 'vue'
import type { Router } from 'vue-router'
import { layers } from '@/ui/layers'
import { isPageLeaving } from './pageLeaving'

/*
 * While something lies on top of a page, Back closes that, and the page stays. Browsers tell of a
 * Back when it has happened: it is taken back, unseen by the router, and then the layer is closed.
 * So a layer needs no entry in the history, and closed in another way it leaves none.
 *
 * Behind the page on which a visit began lies nothing of ours: Back would end the visit unasked. As
 * long as a layer is open there, a second entry of the same page lies on top (`isSpare`).
 */

/** A menu gives way to a dialog, which can use the same entry. */
const LINGER_MS = 500
/** A browser that loses a step must not hold up the page. */
const PATIENCE_MS = 1000

/** What it stops, the router never hears of: this listener is there before the router's own. */
let onPop: (event: PopStateEvent) => void = () => {}
globalThis.addEventListener?.('popstate', (event) => onPop(event))

export function closeLayersByBack(router: Router): void {
  const { history } = router.options
  const browser = window.history

  let onSpare = false
  let lingering: ReturnType<typeof setTimeout> | undefined
  let isNavigating = false
  /** A way through the history that nobody else needs to know of. */
  let journey: { to: number; lowest: number; end(): void } | undefined
  let arrival: Promise<unknown> = Promise.resolve()
  /** Where a step leads that the page itself takes. */
  let ownStep: number | undefined

  const pageAt = () => Number(history.state.position)
  const here = () => pageAt() + (onSpare ? 1 : 0)

  /** Answers how far below its end it led: each step is a press of Back, which can be fast. */
  function travel(to: number, from: number): Promise<number> {
    const way = new Promise<number>((resolve) => {
      const mine = { to, lowest: from, end }
      const patience = setTimeout(end, PATIENCE_MS)
      function end() {
        clearTimeout(patience)
        journey = undefined
        resolve(to - mine.lowest)
        settle()
      }
      journey = mine
      browser.go(to - from)
    })
    arrival = way
    return way
  }

  /** Back to the page's one entry, before anything else is done with the history. */
  async function leaveSpare() {
    await arrival
    if (onSpare) {
      onSpare = false
      void travel(pageAt(), pageAt() + 1)
    }
    await arrival
  }

  function settle() {
    clearTimeout(lingering)
    if (layers.length === 0) {
      // A step would call off the way to another document.
      const leave = () => void (isPageLeaving() ? settle() : leaveSpare())
      if (onSpare) lingering = setTimeout(leave, LINGER_MS)
      return
    }
    const isFirst = !history.state.back
    const isMoving = isNavigating || router.currentRoute.value.fullPath !== history.location
    if (!isFirst || isMoving || journey || onSpare) return
    browser.pushState({ ...browser.state, position: here() + 1, isSpare: true }, '')
    onSpare = true
  }
  watch(() => layers.length, settle, { flush: 'sync' })

  async function closeTop(position: number) {
    let presses = await travel(here(), position)
    for (let top = layers.at(-1); presses > 0 && top; top = layers.at(-1)) {
      top.close()
      presses--
      await nextTick()
      // It is busy, or asks first.
      if (layers.includes(top)) return
    }
    if (presses > 0) history.go(-presses)
  }

  onPop = (event) => {
    const { state } = event
    if (typeof state?.position !== 'number') return
    const position: number = state.position
    const isOwn = position === ownStep
    ownStep = undefined

    if (journey) {
      event.stopImmediatePropagation()
      journey.lowest = Math.min(journey.lowest, position)
      if (position === journey.to) journey.end()
      else browser.go(journey.to - position)
    } else if (state.isSpare && !onSpare) {
      event.stopImmediatePropagation()
      if (position < pageAt()) browser.go(-1)
      // It took the place of the page that Forward led to.
      else
        void travel(position - 1, position).then(() => state.forward && router.push(state.forward))
    } else if (position < here() && !isOwn) {
      if (layers.length > 0) {
        event.stopImmediatePropagation()
        void closeTop(position)
      } else if (onSpare) {
        event.stopImmediatePropagation()
        onSpare = false
        browser.go(-1)
      }
    }
  }

  const { go } = history
  history.go = async (delta, triggerListeners) => {
    if (onSpare || journey) await leaveSpare()
    ownStep = pageAt() + delta
    go(delta, triggerListeners)
  }
  router.beforeResolve(async () => {
    isNavigating = true
    if (onSpare || journey) await leaveSpare()
  })
  const goOn = () => {
    isNavigating = false
    void nextTick(settle)
  }
  router.afterEach(goOn)
  router.onError(goOn)

  // The page was loaded anew while a layer was open.
  if (browser.state?.isSpare) void travel(browser.state.position - 1, browser.state.position)
}

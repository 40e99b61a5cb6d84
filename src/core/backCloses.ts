import { nextTick, watch } from 'vue'
import type { Router } from 'vue-router'
import { layers } from '@/ui/layers'
import { isPageLeaving } from './pageLeaving'

/*
 * While something lies on top of a page, Back closes that, and the page stays. Browsers tell of a
 * Back when it has happened: the layer is closed at once, and the step is taken back, unseen by the
 * router. So a layer needs no entry in the history, and closed in another way it leaves none.
 *
 * Behind the page on which a visit began lies nothing of ours: Back would end the visit unasked. As
 * long as a layer is open there, a second entry of the same page lies on top (`isSpare`).
 */

/** A menu gives way to a dialog, which can use the same entry. */
const LINGER_MS = 500
/** The next page may take its time, and until then a spare entry is in nobody's way. */
const LEAVING_MS = 60_000
/** A browser that loses a step must not hold up the page. */
const PATIENCE_MS = 3000
/** Presses of Back that come faster than this are taken back together. */
const CALM_MS = 50

/** What it stops, the router never hears of: this listener is there before the router's own. */
let onPop: (event: PopStateEvent) => void = () => {}
globalThis.addEventListener?.('popstate', (event) => onPop(event))

export function closeLayersByBack(router: Router): void {
  const { history } = router.options
  const browser = window.history

  let onSpare = false
  let lingering: ReturnType<typeof setTimeout> | undefined
  let isNavigating = false
  /**
   * A way through the history that nobody else needs to know of. It leads to where the page belongs,
   * and lasts until it gets there: a step of our own, however late it comes, is no press of Back.
   */
  let journey: { at: number; end(): void } | undefined
  let correction: ReturnType<typeof setTimeout> | undefined
  let arrival: Promise<unknown> = Promise.resolve()
  /** Presses of Back that nothing has answered yet. */
  let presses = 0
  /** Where a step leads that the router itself takes. */
  let ownStep: number | undefined

  const pageAt = () => Number(history.state.position)
  const here = () => pageAt() + (onSpare ? 1 : 0)

  function travelHome(from: number) {
    arrival = new Promise<void>((resolve) => {
      const patience = setTimeout(() => {
        resolve()
        // A second step forward is safe where nothing lies ahead, a second one back never is.
        const at = Number(browser.state.position)
        if (at < here() && (onSpare || !history.state.forward)) stepHome(at)
      }, PATIENCE_MS)
      const end = () => {
        clearTimeout(patience)
        journey = undefined
        resolve()
        settle()
        void answerPresses()
      }
      journey = { at: from, end }
      stepHome(from)
    })
  }

  function stepHome(from: number) {
    // No step at all would load the page anew.
    if (from === here()) journey?.end()
    else browser.go(here() - from)
  }

  /** Each step below the page is a press of Back, which can be fast. */
  function travelOn(way: NonNullable<typeof journey>, position: number) {
    presses += Math.max(0, Math.min(way.at, here()) - position)
    way.at = position
    clearTimeout(correction)
    if (position === here()) return way.end()
    // Two steps that are under way at once can lead past the page, or call each other off.
    correction = setTimeout(stepHome, CALM_MS, position)
    void answerPresses()
  }

  /** Back to the page's one entry, before anything else is done with the history. */
  async function leaveSpare() {
    await arrival
    if (onSpare) {
      onSpare = false
      if (!journey) travelHome(Number(browser.state.position))
    }
    await arrival
  }

  function settle() {
    clearTimeout(lingering)
    if (layers.length === 0) {
      // A step would call off the way to another document.
      const leave = () => void (isPageLeaving(LEAVING_MS) || journey ? settle() : leaveSpare())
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

  /** Each press closes what lies on top. What is left of them leads back, from where the page belongs. */
  async function answerPresses() {
    for (let top = layers.at(-1); presses > 0 && top; top = layers.at(-1)) {
      top.close()
      presses--
      await nextTick()
      // It is busy, or asks first.
      if (layers.includes(top)) presses = 0
    }
    if (journey) return
    if (presses > 0) history.go(-presses)
    presses = 0
  }

  /** One press led off the spare entry: only what still lies on the page needs that again. */
  async function answerOnPage(position: number) {
    await answerPresses()
    if (layers.length > 0) travelHome(position)
    else onSpare = false
  }

  onPop = (event) => {
    const { state } = event
    if (typeof state?.position !== 'number') return
    const position: number = state.position
    const isOwn = position === ownStep
    ownStep = undefined

    if (journey) {
      event.stopImmediatePropagation()
      travelOn(journey, position)
    } else if (state.isSpare && !onSpare) {
      event.stopImmediatePropagation()
      if (position < pageAt()) browser.go(-1)
      // It took the place of the page that Forward led to.
      else {
        travelHome(position)
        void arrival.then(() => state.forward && router.push(state.forward))
      }
    } else if (position < here() && !isOwn) {
      if (layers.length > 0) {
        event.stopImmediatePropagation()
        presses = here() - position
        if (onSpare && presses === 1) return void answerOnPage(position)
        travelHome(position)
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
  router.afterEach((_to, _from, failure) => {
    // What led back from the page before may lead back from this one: nobody pressed anything.
    if (journey && !failure) journey.at = Number.NEGATIVE_INFINITY
    goOn()
  })
  router.onError(goOn)

  // The page was loaded anew while a layer was open.
  if (browser.state?.isSpare) {
    history.state.position = pageAt() - 1
    travelHome(pageAt() + 1)
  }
}

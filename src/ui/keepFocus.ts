/** Elements that count as a list of rows. */
export const lists = 'ul, ol, tbody, [data-rows]'

interface Step {
  element: Element
  /**
   * Only set if the element is a row of a list: the rows after it, then the rows before it, nearest
   * first.
   */
  otherRows?: Element[]
}
interface Place {
  button: HTMLElement
  /** The button and the elements around it, up to its dialog or the whole page. */
  steps: Step[]
  /** If the button is in a dialog: where that dialog was opened from. */
  before?: Place
  page: string
}

const panels = '[role="dialog"], [role="alertdialog"]'
const things = `article, section, li, tr, main, ${panels}`
const stops = 'a[href], button, input, select, textarea, [tabindex="0"]'

const openedFrom = new WeakMap<Element, Place>()

/** Remembers the button that opened a dialog. Call it while that button still has the focus. */
export function noteOpener(panel: Element) {
  const opener = document.activeElement
  if (opener && opener !== document.body) openedFrom.set(panel, placeOf(opener as HTMLElement))
}

/**
 * Returns the focus to the button that opened a dialog. If that button is gone, for example because
 * the dialog deleted its row, a neighbour gets the focus. Otherwise keyboard users would start
 * again at the top of the page.
 */
export function returnFocus(event: Event) {
  const panel = event.target as Element
  const place = openedFrom.get(panel)
  const active = document.activeElement
  const wentOn = active && active !== document.body && !panel.contains(active)
  if (!place) return
  if (wentOn) {
    // Another dialog has replaced this one. When that closes, the focus returns to where this one
    // was opened from.
    const next = active.closest(panels)
    if (next && !openedFrom.has(next)) openedFrom.set(next, place)
    return
  }
  event.preventDefault()
  handOn(place)
}

/**
 * Moves the focus to a neighbour when this button is removed from the page, unless another element
 * has the focus by then.
 */
export function keepFocus(button: Element) {
  watchOver(placeOf(button as HTMLElement))
}

function placeOf(button: HTMLElement): Place {
  const panel = button.closest(panels)
  const steps: Step[] = []
  for (let element: Element | null = button; element; element = element.parentElement) {
    const rows = element.parentElement?.matches(lists) && [...element.parentElement.children]
    if (rows) {
      const at = rows.indexOf(element)
      steps.push({ element, otherRows: [...rows.slice(at + 1), ...rows.slice(0, at).reverse()] })
    } else steps.push({ element })
    if (element === panel) break
  }
  const before = panel ? openedFrom.get(panel) : undefined
  return { button, steps, before, page: location.pathname }
}

function handOn(place: Place) {
  for (let from: Place | undefined = place; from; from = from.before) {
    const heir = isUsable(from.button) ? from.button : heirOf(from)
    if (!heir) continue
    focusOn(heir)
    // The button may still be removed, when the hub confirms that the row was deleted.
    if (from.button.isConnected) watchOver(from)
    return
  }
}

const isUsable = (button: Element) => button.isConnected && !button.matches(':disabled')

function heirOf({ steps, page }: Place): Element | null | undefined {
  if (page !== location.pathname) return
  let lostRow = false
  for (const { element, otherRows } of steps) {
    if (element.isConnected) return lostRow ? wayToAdd(element) : element.closest(things)
    if (!otherRows) continue
    lostRow = true
    const row = otherRows.find((other) => other.isConnected && other.querySelector(stops))
    if (row) return row
  }
}

/**
 * Returns the nearest button with the icon `add`, which creates a new row. Some pages have it in a
 * menu: then returns the menu's button.
 */
function wayToAdd(emptied: Element) {
  for (const icon of ['add', 'more_vert']) {
    for (let place: Element | null = emptied; place; place = place.parentElement) {
      const way = place.querySelector(`button:not(:disabled) [data-icon="${icon}"]`)
      if (way) return way.closest('button')
    }
  }
}

function focusOn(heir: Element) {
  const element = heir as HTMLElement
  if (element.tabIndex < 0 && !element.hasAttribute('tabindex')) {
    element.tabIndex = -1
    element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true })
  }
  element.focus({ preventScroll: true })
}

let stopWatch = () => {}

function watchOver(place: Place) {
  stopWatch()
  const changes = new MutationObserver(() => {
    if (place.button.isConnected) return
    stopWatch()
    // When a focused element is removed, the focus falls back to the page or to the dialog around
    // it.
    const active = document.activeElement ?? document.body
    const isLost = active === document.body || place.steps.some(({ element }) => element === active)
    if (isLost) handOn(place)
  })
  for (const { element } of place.steps) changes.observe(element, { childList: true })
  stopWatch = () => {
    changes.disconnect()
    stopWatch = () => {}
  }
}

/** What holds rows. */
export const lists = 'ul, ol, tbody, [data-rows]'

interface Step {
  element: Element
  /** Given for the row of a list: the rows after it, then those before it, the nearest first. */
  otherRows?: Element[]
}
interface Place {
  button: HTMLElement
  /** From the button outwards, to the page or the dialog that it stands in. */
  steps: Step[]
  /** Where that dialog was opened from. */
  before?: Place
  page: string
}

const panels = '[role="dialog"], [role="alertdialog"]'
const things = `article, section, li, tr, main, ${panels}`
const stops = 'a[href], button, input, select, textarea, [tabindex="0"]'

const openedFrom = new WeakMap<Element, Place>()

/** Notes what opened a dialog, as long as it has the focus. */
export function noteOpener(panel: Element) {
  const opener = document.activeElement
  if (opener && opener !== document.body) openedFrom.set(panel, placeOf(opener as HTMLElement))
}

/**
 * Where a dialog was opened from takes the focus again. What is no longer there, since the dialog
 * has removed it, hands it on: people go on where they were, not at the top of the page.
 */
export function returnFocus(event: Event) {
  const panel = event.target as Element
  const place = openedFrom.get(panel)
  const active = document.activeElement
  const wentOn = active && active !== document.body && !panel.contains(active)
  if (!place) return
  if (wentOn) {
    // A dialog that took this one's place leads back to where this one was opened from.
    const next = active.closest(panels)
    if (next && !openedFrom.has(next)) openedFrom.set(next, place)
    return
  }
  event.preventDefault()
  handOn(place)
}

/** As long as nothing else takes the focus, what removes this button hands it on. */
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
    // The hub may yet confirm that it is gone.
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

/** The list's "New…" button: the nearest one. A page without any has it in its menu. */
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
    // Without its element the focus falls on the page, or on the dialog around it.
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

/** Elements that count as a list of rows. */
export const listSelector = 'ul, ol, tbody, [data-rows]'

interface Ancestor {
  element: Element
  /**
   * Only set if the element is a row of a list: the rows after it, then the rows before it, nearest
   * first.
   */
  otherRows?: Element[]
}
interface FocusPlace {
  button: HTMLElement
  /** The button and the elements around it, up to its dialog or the whole page. */
  ancestors: Ancestor[]
  /** If the button is in a dialog: the button that opened this dialog. */
  dialogOpener?: FocusPlace
  page: string
}

const dialogSelector = '[role="dialog"], [role="alertdialog"]'
const blockSelector = `article, section, li, tr, main, ${dialogSelector}`
const focusableSelector = 'a[href], button, input, select, textarea, [tabindex="0"]'

const openedFrom = new WeakMap<Element, FocusPlace>()

/** Remembers the button that opened a dialog. Call it while that button still has the focus. */
export function rememberOpener(panel: Element) {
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
  const hasNewFocus = active && active !== document.body && !panel.contains(active)
  if (!place) return
  if (hasNewFocus) {
    // Another dialog has replaced the closing one. When the new dialog closes, the focus returns to
    // the button that opened the first dialog.
    const next = active.closest(dialogSelector)
    if (next && !openedFrom.has(next)) openedFrom.set(next, place)
    return
  }
  event.preventDefault()
  passFocusOn(place)
}

/**
 * Call this before a button may be removed from the page, for example together with its row. If the
 * focus is lost by the removal, a neighbour gets it.
 */
export function keepFocus(button: Element) {
  watchRemoval(placeOf(button as HTMLElement))
}

function placeOf(button: HTMLElement): FocusPlace {
  const panel = button.closest(dialogSelector)
  const ancestors: Ancestor[] = []
  for (let element: Element | null = button; element; element = element.parentElement) {
    const rows = element.parentElement?.matches(listSelector) && [...element.parentElement.children]
    if (rows) {
      const at = rows.indexOf(element)
      ancestors.push({
        element,
        otherRows: [...rows.slice(at + 1), ...rows.slice(0, at).reverse()],
      })
    } else ancestors.push({ element })
    if (element === panel) break
  }
  const dialogOpener = panel ? openedFrom.get(panel) : undefined
  return { button, ancestors, dialogOpener, page: location.pathname }
}

function passFocusOn(place: FocusPlace) {
  for (let from: FocusPlace | undefined = place; from; from = from.dialogOpener) {
    const successor = isUsable(from.button) ? from.button : findSuccessor(from)
    if (!successor) continue
    focusOn(successor)
    // The button may only be removed later, when the hub confirms the deletion of its row. Then the
    // focus has to move to a neighbour.
    if (from.button.isConnected) watchRemoval(from)
    return
  }
}

const isUsable = (button: Element) => button.isConnected && !button.matches(':disabled')

function findSuccessor({ ancestors, page }: FocusPlace): Element | null | undefined {
  if (page !== location.pathname) return
  let lostRow = false
  for (const { element, otherRows } of ancestors) {
    if (element.isConnected)
      return lostRow ? findAddButton(element) : element.closest(blockSelector)
    if (!otherRows) continue
    lostRow = true
    const row = otherRows.find(
      (other) => other.isConnected && other.querySelector(focusableSelector),
    )
    if (row) return row
  }
}

/**
 * Returns the nearest button with the icon `add`, which creates a new row. Some pages have it in a
 * menu: then returns the menu's button.
 */
function findAddButton(emptiedList: Element) {
  for (const icon of ['add', 'more_vert']) {
    for (let place: Element | null = emptiedList; place; place = place.parentElement) {
      const addIcon = place.querySelector(`button:not(:disabled) [data-icon="${icon}"]`)
      if (addIcon) return addIcon.closest('button')
    }
  }
}

function focusOn(successor: Element) {
  const element = successor as HTMLElement
  if (element.tabIndex < 0 && !element.hasAttribute('tabindex')) {
    element.tabIndex = -1
    element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true })
  }
  element.focus({ preventScroll: true })
}

let stopWatching = () => {}

function watchRemoval(place: FocusPlace) {
  stopWatching()
  const observer = new MutationObserver(() => {
    if (place.button.isConnected) return
    stopWatching()
    // When a focused element is removed, the focus falls back to the page or to the dialog around
    // it. If another element has the focus, the user has moved on, so leave it there.
    const active = document.activeElement ?? document.body
    const isFocusLost =
      active === document.body || place.ancestors.some(({ element }) => element === active)
    if (isFocusLost) passFocusOn(place)
  })
  for (const { element } of place.ancestors) observer.observe(element, { childList: true })
  stopWatching = () => {
    observer.disconnect()
    stopWatching = () => {}
  }
}

import { keepFocus, lists } from './keepFocus'

/** What a button with one of these removes is the row that it stands in. */
const bins = ['delete', 'close', 'remove_circle']

/**
 * When a list closes up, the next row lies under the finger that has just removed one, and a second
 * tap would remove it, too: for 400 ms the list takes no press by pointer. Rows that go in another
 * way hold up nobody.
 */
export function guardNextRow(button: Element, icon: string | undefined) {
  if (!icon || !bins.includes(icon)) return
  const list = button.closest(lists)
  const row = [...(list?.children ?? [])].find((child) => child.contains(button))
  if (!list || !row) return
  keepFocus(button)

  // A form removes at once, and what leaves the page is its last row when rows are told apart by place.
  let rowsBefore = list.childElementCount
  setTimeout(() => (rowsBefore = 0))

  const changes = new MutationObserver(() => {
    if (list.contains(row) && list.childElementCount >= rowsBefore) return
    changes.disconnect()
    list.animate?.({ pointerEvents: ['none', 'none'] }, 400)
  })
  changes.observe(list, { childList: true })
  // Whoever goes on in the row has answered the question with no.
  row.addEventListener('click', () => changes.disconnect(), { capture: true, once: true })
}

import { keepFocus, listSelector } from './keepFocus'

/** The icons of buttons that delete the row around them. */
const deleteIcons = ['delete', 'close', 'remove_circle']

/**
 * Ignores clicks on a list for 400 ms after the user has deleted one of its rows. The next row is
 * under the finger by then, and a double tap would delete it as well. Rows that disappear for other
 * reasons don't block the list.
 */
export function guardNextRow(button: Element, icon: string | undefined) {
  if (!icon || !deleteIcons.includes(icon)) return
  const list = button.closest(listSelector)
  const row = [...(list?.children ?? [])].find((child) => child.contains(button))
  if (!list || !row) return
  keepFocus(button)

  // If the rows are keyed by their index, Vue removes the last element instead of `row`. So a
  // smaller number of rows also counts as a deletion, but only right after the click, when a form
  // removes its row. Later, the number can change for other reasons.
  let rowsBefore = list.childElementCount
  setTimeout(() => (rowsBefore = 0))

  const observer = new MutationObserver(() => {
    if (list.contains(row) && list.childElementCount >= rowsBefore) return
    observer.disconnect()
    list.animate?.({ pointerEvents: ['none', 'none'] }, 400)
  })
  observer.observe(list, { childList: true })
  // If the user can click in the row again, it wasn't deleted: they have cancelled the deletion.
  row.addEventListener('click', () => observer.disconnect(), { capture: true, once: true })
}

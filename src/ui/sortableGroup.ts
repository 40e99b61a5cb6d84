/*
 * Connects the lists between which items can be dragged. The drag library reports the list in which
 * an item was dropped as an element, so each list is registered by its element.
 */

export interface SortableMember {
  size(): number
  /** Inserts an item that comes from another list. */
  receive(item: object, to: number, byKeyboard: boolean): void
}

const members = new WeakMap<Element, SortableMember>()

export const joinGroup = (list: Element, member: SortableMember) => members.set(list, member)

export const memberAt = (list: Element) => members.get(list)

/** Returns the group's list before (-1) or after (1) this one in the page. */
export function neighbourOf(list: Element, group: string, step: -1 | 1): Element | undefined {
  const all = document.querySelectorAll<HTMLElement>('[data-sort-group]')
  const lists: Element[] = [...all].filter(({ dataset }) => dataset.sortGroup === group)
  return lists[lists.indexOf(list) + step]
}

/* Lists that give items to each other. They know one another by their elements in the page. */

export interface SortableMember {
  size(): number
  /** Takes an item of another list. */
  receive(item: object, to: number, byKey: boolean): void
}

const members = new WeakMap<Element, SortableMember>()

export const joinGroup = (list: Element, member: SortableMember) => members.set(list, member)

export const memberAt = (list: Element) => members.get(list)

/** The list of the group that comes before (-1) or after (1) this one in the page. */
export function neighbourOf(list: Element, group: string, step: -1 | 1): Element | undefined {
  const all = document.querySelectorAll<HTMLElement>('[data-sort-group]')
  const lists: Element[] = [...all].filter(({ dataset }) => dataset.sortGroup === group)
  return lists[lists.indexOf(list) + step]
}

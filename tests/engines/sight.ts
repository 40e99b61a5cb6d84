/**
 * Returns the centre of the first element with this text or name, if all of its height can be seen
 * and nothing covers it. It runs within the page, so it uses nothing from outside itself.
 */
export function findInSight(name: string, pressable: boolean): { x: number; y: number } | null {
  const controls = 'button, a, input, textarea, [role], [contenteditable]'
  const elements = [...document.querySelectorAll<HTMLElement>(pressable ? controls : 'body *')]
  const found = elements.find((element) => namesOf(element).includes(name) && isInSight(element))
  return found ? centreOf(found) : null

  function namesOf(element: HTMLElement) {
    const labels = element instanceof HTMLInputElement ? [...(element.labels ?? [])] : []
    const names = [element.getAttribute('aria-label'), element.getAttribute('placeholder')]
    return [...names, ...[element, ...labels].map(textOf)]
  }

  /** Returns an element's text without its icons, because they are characters of an icon font. */
  function textOf(element: Element): string {
    const parts = [...element.childNodes].map((node) => {
      if (node instanceof Text) return node.data
      return node instanceof Element && !node.ariaHidden ? textOf(node) : ''
    })
    return parts.join('').replace(/\s+/g, ' ').trim()
  }

  function isInSight(element: Element) {
    const { top, bottom } = element.getBoundingClientRect()
    const { x, y } = centreOf(element)
    return [top + 2, y, bottom - 2].every((height) =>
      element.contains(document.elementFromPoint(x, height)),
    )
  }

  function centreOf(element: Element) {
    const { x, y, width, height } = element.getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  }
}

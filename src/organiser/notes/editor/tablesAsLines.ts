/** Wider than a space, and kept where spaces run together. */
const GAP = '\u2003'
const BLOCKS = 'p, div, li, h1, h2, h3, h4, h5, h6, pre, img, table'

/**
 * A note has no tables: the rows of one that is pasted become lines, in which the cells keep a gap.
 * What a cell holds beyond a line stands by itself.
 */
export function tablesAsLines(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const cells = body.querySelectorAll('td, th')
  if (cells.length === 0) return html
  for (const cell of cells) {
    const blocks = [...cell.querySelectorAll(BLOCKS)]
    const text = textOf(cell)
    const isLine = blocks.every((block) => block.matches('p, div') && textOf(block) === text)
    if (isLine) {
      // Spreadsheets fill empty cells with a break, which would end the row's line.
      if (!text) cell.replaceChildren()
      for (const line of blocks) rename(line, 'span')
      if (cell.previousElementSibling?.matches('span')) cell.prepend(GAP)
    }
    rename(cell, isLine ? 'span' : 'div')
  }
  const around = body.querySelectorAll('table, caption, thead, tbody, tfoot, tr')
  for (const element of around) rename(element, 'div')
  return body.innerHTML
}

const textOf = ({ textContent }: Element) => textContent?.trim()

function rename(element: Element, name: string) {
  const renamed = element.ownerDocument.createElement(name)
  // Bold print may be the cell's own.
  renamed.setAttribute('style', element.getAttribute('style') ?? '')
  renamed.append(...element.childNodes)
  element.replaceWith(renamed)
}

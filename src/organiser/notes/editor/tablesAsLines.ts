/** An em space: wider than a normal space, and never collapsed by the browser. */
const GAP = '\u2003'
const BLOCKS = 'p, div, li, h1, h2, h3, h4, h5, h6, pre, img, table'

/**
 * Converts the tables of other programs to lines, because notes can't have tables. Each row becomes
 * a line with gaps between the cells. A cell that holds more than one line becomes a block of its
 * own.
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
      // Spreadsheets put a line break into empty cells, which would split the row.
      if (!text) cell.replaceChildren()
      for (const line of blocks) rename(line, 'span')
      if (cell.previousElementSibling?.matches('span')) cell.prepend(GAP)
    }
    rename(cell, isLine ? 'span' : 'div')
  }
  const tableElements = body.querySelectorAll('table, caption, thead, tbody, tfoot, tr')
  for (const element of tableElements) rename(element, 'div')
  return body.innerHTML
}

const textOf = ({ textContent }: Element) => textContent?.trim()

function rename(element: Element, name: string) {
  const newElement = element.ownerDocument.createElement(name)
  // Copy the style, because the cell itself can be bold.
  newElement.setAttribute('style', element.getAttribute('style') ?? '')
  newElement.append(...element.childNodes)
  element.replaceWith(newElement)
}

/*
 * Turns a product id into a small square icon: the word before the first hyphen picks a ready-made
 * drawing, which is laid over a plain beige background.
 */
import { box, CREAM, DARK, dot, LEAF, line, shape, svg, WOOD } from './brush'

/** The drawing of a product, by the first word of its id. */
const kinds: Record<string, string> = {
  mleko:
    shape('M36 44l12 -20h24l12 20v56h-48Z', '#ffffff') +
    box(36, 62, 48, 22, '#6d9fc4', 0) +
    box(48, 18, 24, 8, '#6d9fc4', 2),
  kruh:
    shape('M16 78q0 -42 44 -42t44 42q0 12 -12 12h-64q-12 0 -12 -12Z', '#c98d4e') +
    line('M42 52l8 14M58 48l8 14M74 52l8 14', CREAM, 4),
  jabolka:
    dot(48, 68, 25, '#cf5b4a') +
    dot(72, 68, 25, '#d96a55') +
    line('M60 46q0 -14 8 -20', DARK, 4) +
    shape('M66 34q14 -14 24 -2q-12 12 -24 2Z', LEAF),
  jajca:
    dot(40, 58, 15, CREAM) +
    dot(62, 56, 15, '#e8c7a4') +
    dot(84, 58, 15, CREAM) +
    box(18, 62, 86, 26, '#8b93ad', 8),
  sir:
    shape('M18 74L92 34q12 16 12 40v18H18Z', '#f0bf4f') +
    dot(54, 76, 7, '#d9a23a') +
    dot(82, 62, 8, '#d9a23a'),
  kava: box(34, 24, 52, 74, WOOD, 6) + box(34, 50, 52, 26, CREAM, 0) + dot(60, 63, 8, DARK),
}

export function drawGroceries(id: string): string | null {
  // Splitting 'mleko-1l' at the hyphen gives 'mleko', and an id without a hyphen is looked up
  // whole.
  const kind = kinds[id.split('-')[0]!]
  // The background comes first so that the product is painted on top. Null tells the caller that
  // there is no drawing.
  return kind ? svg(120, 120, [box(0, 0, 120, 120, '#e6ddd0', 0), kind]) : null
}

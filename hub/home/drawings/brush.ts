/* The SVG shapes from which the pictures of the home are drawn. */

export const WIDTH = 800
export const HEIGHT = 500
/**
 * The height at which the floor begins. Since y grows downwards, furniture stands at or below this
 * line: the foot of `floorLamp` is at 386.
 */
export const FLOOR = 360

export const box = (x: number, y: number, width: number, height: number, fill: string, round = 6) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${round}" fill="${fill}"/>`
export const dot = (x: number, y: number, radius: number, fill: string, opacity = 1) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}" opacity="${opacity}"/>`
export const shape = (path: string, fill: string, opacity = 1) =>
  `<path d="${path}" fill="${fill}" opacity="${opacity}"/>`
export const line = (path: string, color: string, width = 3) =>
  `<path d="${path}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round"/>`

/**
 * Runs from top to bottom and is used as a fill through `url(#id)`, so the id must be unique
 * within a picture.
 */
export const fade = (id: string, from: string, to: string) =>
  `<linearGradient id="${id}" x2="0" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient>`

/**
 * Parts are painted in the given order, later ones on top.
 */
export const svg = (width: number, height: number, parts: string[]) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}">${parts.join('')}</svg>`

export const GLOW =
  '<radialGradient id="glow"><stop stop-color="#ffe3a8" stop-opacity=".75"/><stop offset="1" stop-color="#ffe3a8" stop-opacity="0"/></radialGradient>'
/**
 * Needs `GLOW` among the parts of the same picture, because it refers to that gradient by id.
 */
export const glow = (x: number, y: number, radius: number) => dot(x, y, radius, 'url(#glow)')

export const DARK = '#3b3346'
export const WOOD = '#a5785c'
export const CREAM = '#fbeedd'
export const LEAF = '#5f8f7b'

/**
 * The curves end at 800 and 500 as fixed numbers, so they do not follow a change of `WIDTH` or
 * `HEIGHT`.
 */
export const hills = (y: number) =>
  shape(`M0 ${y + 40}Q200 ${y - 50} 420 ${y + 20}T800 ${y - 10}V500H0Z`, '#6f9488') +
  shape(`M0 ${y + 80}Q260 ${y + 10} 520 ${y + 70}T800 ${y + 50}V500H0Z`, '#557a70')

/**
 * A window with its own 800 by 500 coordinates, cropped to fill the frame: at 200 by 200 the scale
 * is 0.4, and 60 units are cut off on the left and right. The picture must define a gradient with
 * the id `sky`.
 */
export const view = (x: number, y: number, width: number, height: number) =>
  box(x - 8, y - 8, width + 16, height + 16, CREAM, 10) +
  `<svg x="${x}" y="${y}" width="${width}" height="${height}" viewBox="0 0 800 500" preserveAspectRatio="xMidYMid slice">${box(0, 0, WIDTH, HEIGHT, 'url(#sky)', 0)}${dot(560, 190, 46, '#fff1cf')}${hills(330)}</svg>` +
  line(`M${x + width / 2} ${y}V${y + height}`, CREAM, 6)

/**
 * `y` is the bottom of the pot. The pot is drawn last and hides the lower ends of the leaves.
 * Outer leaves are shorter: at size 1 they rise 82, the middle one 120.
 */
export const plant = (x: number, y: number, size = 1) =>
  [-38, -18, 0, 18, 38]
    .map((lean) =>
      shape(
        `M${x} ${y - 40 * size}q${lean * size - 12} ${-60 * size} ${lean * 1.5 * size} ${(-120 + Math.abs(lean)) * size}q${14 * size} ${50 * size} ${-lean * 1.5 * size} ${(120 - Math.abs(lean)) * size}Z`,
        LEAF,
      ),
    )
    .join('') +
  shape(
    `M${x - 24 * size} ${y - 44 * size}h${48 * size}l${-7 * size} ${44 * size}h${-34 * size}Z`,
    '#c97b5d',
  )

export const pendant = (x: number, length: number, color: string) =>
  line(`M${x} 0V${length}`, DARK, 3) +
  glow(x, length + 40, 130) +
  shape(`M${x - 42} ${length + 34}q4 -40 42 -42q38 2 42 42Z`, color)

export const floorLamp = (x: number) =>
  glow(x, 170, 150) +
  line(`M${x} 190V${FLOOR + 30}`, DARK, 5) +
  shape(`M${x - 36} 200l14 -62h44l14 62Z`, CREAM) +
  box(x - 26, FLOOR + 26, 52, 8, DARK)

/**
 * Blanket and mattress end at the same right edge, `x + width + 16`.
 */
export const bed = (x: number, width: number, color: string, accent: string) =>
  box(x, 230, 26, 190, WOOD, 12) +
  box(x + 16, 330, width, 70, CREAM, 16) +
  box(x + 90, 318, width - 74, 86, color, 18) +
  box(x + 28, 296, 86, 44, '#ffffff', 18) +
  box(x + 210, 318, 60, 86, accent, 8)

/**
 * Each step starts 58 further right and 44 higher but is 58 narrower, so all of them end at 800.
 */
export const staircase = (color: string) =>
  Array.from({ length: 7 }, (_, n) =>
    box(330 + n * 58, 400 - n * 44, 470 - n * 58, 44, n % 2 ? color : CREAM, 0),
  ).join('')

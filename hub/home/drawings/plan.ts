import { box, dot, line, svg } from './brush'

/*
 * The ground floor and the garden seen from above. The drawing has light and dark colours, and
 * follows the colour scheme of the page that shows it.
 */

const lightColors = {
  lawn: '#dfe7d3',
  leaf: '#c3d2b4',
  drive: '#dcd9d3',
  deck: '#ead9c3',
  water: '#b9dce7',
  wood: '#f7f0e5',
  joint: '#eee4d5',
  tile: '#eceff0',
  wall: '#57525e',
  glass: '#a9cddd',
  thing: '#e3d7c7',
  soft: '#d3dde0',
  edge: '#c9bba7',
  name: '#857c74',
}
const darkColors: typeof lightColors = {
  lawn: '#18211d',
  leaf: '#223029',
  drive: '#232429',
  deck: '#302a27',
  water: '#1d3a46',
  wood: '#2b2a31',
  joint: '#313038',
  tile: '#262a31',
  wall: '#797684',
  glass: '#41677a',
  thing: '#3a3840',
  soft: '#343b45',
  edge: '#4b4852',
  name: '#9a96a3',
}

const colors = Object.fromEntries(
  Object.keys(lightColors).map((name) => [name, `var(--${name})`]),
) as typeof lightColors
const { lawn, leaf, drive, deck, water, wood, joint, tile, wall, glass, thing, soft, edge, name } =
  colors

const cssVariables = (palette: typeof lightColors) =>
  `:root{${Object.entries(palette)
    .map(([key, color]) => `--${key}:${color}`)
    .join(';')}}`
const style = `<style>${cssVariables(lightColors)}@media (prefers-color-scheme:dark){${cssVariables(darkColors)}}text{font:600 21px system-ui,sans-serif;letter-spacing:.04em;text-anchor:middle;fill:${name}}</style>`

/**
 * An SVG pattern for floors: a line every `pitch` pixels, like the joints between boards or slabs.
 */
const pattern = (id: string, color: string, pitch: number) =>
  `<pattern id="${id}" width="${pitch}" height="${pitch}" patternUnits="userSpaceOnUse">${box(0, 0, pitch, pitch, color, 0)}${line(`M0 0H${pitch}`, joint, 3)}</pattern>`

const label = (x: number, y: number, text: string) => `<text x="${x}" y="${y}">${text}</text>`

/** Pieces of furniture: a rectangle or a circle with a thin edge. */
const piece = (x: number, y: number, width: number, height: number, round = 8, fill = thing) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${round}" fill="${fill}" stroke="${edge}" stroke-width="2"/>`
const round = (x: number, y: number, radius: number, fill = thing) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}" stroke="${edge}" stroke-width="2"/>`

/** A window. It extends to the right by `length`, or downwards if `upright`. */
const pane = (x: number, y: number, length: number, upright = false) =>
  upright
    ? box(x - 9, y, 18, length, glass, 0) + line(`M${x} ${y}V${y + length}`, wall, 2)
    : box(x, y - 9, length, 18, glass, 0) + line(`M${x} ${y}H${x + length}`, wall, 2)

/**
 * A door that opens downwards, with its hinge on the left at `x` and `y`. `angle` rotates it, in
 * degrees.
 */
const door = (x: number, y: number, angle: number, mirrored = false, floor = tile, width = 72) =>
  `<g transform="translate(${x} ${y}) rotate(${angle}) scale(1 ${mirrored ? -1 : 1})">${box(0, -10, width, 20, floor, 0)}${line(`M0 0V${width}`, wall, 4)}<path d="M0 ${width}A${width} ${width} 0 0 0 ${width} 0" fill="none" stroke="${edge}" stroke-width="2"/></g>`

const tree = (x: number, y: number, size: number) =>
  dot(x, y, size, leaf) + dot(x - size * 0.25, y - size * 0.2, size * 0.5, lawn, 0.4)

const chairs = (places: [x: number, y: number][]) =>
  places.map(([x, y]) => piece(x, y, 40, 40, 12, soft)).join('')

const garden = [
  box(0, 0, 1920, 1080, lawn, 0),
  box(360, 0, 280, 140, drive, 0),
  box(1010, 0, 120, 140, drive, 0),
  box(640, 0, 370, 44, drive, 0),
  ...[
    [90, 130, 70],
    [180, 300, 46],
    [80, 560, 58],
    [1800, 120, 76],
    [1740, 270, 44],
    [1830, 560, 54],
    [120, 950, 80],
    [1840, 980, 50],
  ].map(([x = 0, y = 0, size = 0]) => tree(x, y, size)),
  box(300, 780, 720, 200, 'url(#deck)', 6),
  piece(560, 850, 180, 76, 10),
  chairs([
    [580, 802],
    [678, 802],
    [580, 934],
    [678, 934],
  ]),
  box(1150, 830, 520, 190, drive, 26),
  box(1172, 852, 476, 146, water, 16),
  line('M1220 900q22 -12 44 0t44 0t44 0M1420 950q22 -12 44 0t44 0t44 0', glass, 4),
]

const floors = [
  box(300, 130, 400, 300, drive, 0),
  box(700, 130, 230, 300, 'url(#tile)', 0),
  box(930, 130, 270, 300, 'url(#tile)', 0),
  box(1200, 130, 420, 300, 'url(#tile)', 0),
  box(300, 430, 1320, 340, 'url(#wood)', 0),
]

const furniture = [
  // Garage: a car.
  piece(420, 196, 190, 196, 40, soft),
  box(440, 250, 150, 34, glass, 12),
  box(446, 340, 138, 22, glass, 10),
  // Utility room: two machines and a tank.
  piece(718, 146, 78, 78),
  round(757, 185, 26, soft),
  piece(804, 146, 78, 78),
  round(843, 185, 26, soft),
  round(886, 350, 32, soft),
  // Hall: a wardrobe.
  piece(1150, 200, 38, 150),
  // Kitchen: worktop along two walls, and an island.
  piece(1212, 142, 396, 58, 4),
  piece(1550, 200, 58, 170, 4),
  piece(1400, 152, 84, 38, 8, soft),
  piece(1290, 290, 180, 66, 8),
  // Living room: a rug, a corner sofa, a low table, shelves, the television.
  piece(430, 520, 330, 190, 14, joint),
  piece(330, 500, 84, 236, 18, soft),
  piece(330, 664, 330, 72, 18, soft),
  round(560, 590, 44),
  piece(540, 442, 200, 26, 4),
  piece(800, 442, 140, 26, 4),
  round(960, 710, 28, leaf),
  // Dining room: a table for six.
  chairs([
    [1230, 536],
    [1320, 536],
    [1410, 536],
    [1230, 676],
    [1320, 676],
    [1410, 676],
  ]),
  piece(1204, 580, 272, 92, 12),
  piece(1574, 500, 36, 190, 4),
]

const walls = [
  line('M300 130H1620V770H300Z', wall, 18),
  line('M700 130V430M930 130V430M1200 130V300M300 430H1200M1060 430V560M1060 690V770', wall, 10),
  // Garage door, front door, ways from room to room.
  box(370, 120, 260, 20, edge, 0),
  door(1034, 130, 0),
  door(700, 330, 90, true),
  door(930, 240, 90),
  door(970, 430, 0, false, wood, 80),
  // The terrace's glass doors and the windows.
  pane(400, 770, 220),
  pane(700, 770, 220),
  pane(1180, 770, 300),
  pane(300, 520, 160, true),
  pane(1620, 210, 130, true),
  pane(1620, 520, 150, true),
  pane(1290, 130, 200),
  pane(780, 130, 90),
]

const names = [
  label(500, 418, 'Garage'),
  label(815, 418, 'Utility Room'),
  label(1100, 418, 'Hall'),
  label(1380, 418, 'Kitchen'),
  label(860, 752, 'Living Room'),
  label(1340, 752, 'Dining Room'),
  label(400, 966, 'Terrace'),
  label(1410, 1052, 'Poolside'),
  label(820, 30, 'Driveway'),
]

export const drawPlan = () =>
  svg(1920, 1080, [
    style,
    `<defs>${pattern('wood', wood, 30)}${pattern('tile', tile, 44)}${pattern('deck', deck, 24)}</defs>`,
    ...garden,
    ...floors,
    ...furniture,
    ...walls,
    ...names,
  ])

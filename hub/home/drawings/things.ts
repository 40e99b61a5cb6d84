/*
 * Produces square SVG pictures of devices and portraits of users. Both kinds are looked up by id
 * in a table, but a device's entry is a function of its level, while a person's is just four
 * colours put into one common drawing. As in the room drawings, later shapes cover earlier ones.
 */
import { box, dot, shape, line, fade, svg, GLOW, DARK, CREAM } from './brush'

/**
 * The drawing of each device, by device id. `level` is from 0 to 1, for example how far a shutter
 * is closed.
 */
const deviceDrawings: Record<string, (level: number) => string> = {
  'living-ceiling': (level) =>
    line('M150 0V90', DARK, 5) +
    (level ? dot(150, 190, 150, 'url(#glow)') : '') +
    shape('M70 170q8 -78 80 -80q72 2 80 80Z', '#e39b5d') +
    dot(150, 172, 20, level ? '#fff6dc' : '#b9a793'),
  'coffee-machine': () =>
    box(70, 60, 160, 190, '#5f7f8c', 18) +
    box(96, 130, 108, 92, '#2f3e48', 10) +
    box(128, 170, 44, 40, CREAM, 8) +
    box(136, 118, 28, 20, DARK, 4) +
    dot(104, 92, 10, '#e39b5d') +
    dot(134, 92, 10, CREAM),
  'bedroom-shutter': (level) =>
    box(50, 30, 200, 230, CREAM, 10) +
    box(62, 42, 176, 206, 'url(#sky)', 4) +
    shape('M62 210q80 -60 176 -10v48H62Z', '#557a70') +
    Array.from({ length: Math.round(level * 12) }, (_, n) =>
      box(62, 42 + n * 17.2, 176, 15, '#8b93ad', 3),
    ).join(''),
  // The fabric grows from 24 units at level 0 to 104 at level 1. Its stripes are 33 wide but only
  // 32.5 apart, so they overlap slightly and leave no gaps.
  awning: (level) =>
    box(0, 210, 300, 90, '#9a7358', 0) +
    box(40, 40, 220, 170, CREAM, 4) +
    box(110, 100, 80, 110, '#7a86a8', 4) +
    Array.from({ length: 8 }, (_, n) =>
      box(20 + n * 32.5, 56, 33, 24 + level * 80, n % 2 ? CREAM : '#c9694f', 4),
    ).join(''),
}

/**
 * Throws for an id without a drawing. Levels outside 0 to 1 aren't clamped. The shutter rounds to
 * whole slats, so 0.5 shows 6 of 12.
 */
export const drawDevice = (id: string, level: number): string =>
  svg(300, 300, [
    `<defs>${fade('wall', '#e9d5c4', '#cfa793')}${fade('sky', '#f7c59f', '#c9d9e4')}${GLOW}</defs>`,
    box(0, 0, 300, 300, 'url(#wall)', 0),
    deviceDrawings[id]!(level),
  ])

/**
 * Portraits by user id: the colours of background, hair, skin and clothes. Users who aren't listed
 * have no picture.
 */
const portraitColors: Record<string, [string, string, string, string]> = {
  anna: ['#f4c9a8', '#5b3a2e', '#f0c4a2', '#5f7f8c'],
  'ana-maria': ['#b9d4c8', '#2e2a33', '#d9a47f', '#d98e5f'],
  milena: ['#cfc6e6', '#b98a4e', '#f3cfb3', '#7a6f9e'],
}

export const peopleNames = Object.keys(portraitColors)

export function drawPerson(id: string): string {
  const [wall, hair, skin, clothes] = portraitColors[id]!
  // The hair is drawn in two parts, one behind the face and a fringe over it.
  return svg(200, 200, [
    box(0, 0, 200, 200, wall, 0),
    shape('M48 150V88q0 -52 52 -52t52 52v62Z', hair),
    shape('M24 200q4 -52 76 -52t76 52Z', clothes),
    box(84, 122, 32, 40, skin, 14),
    dot(100, 96, 36, skin),
    shape('M62 92q4 -44 42 -44t36 40q-34 2 -48 -18q-8 18 -30 22Z', hair),
    dot(87, 100, 3.5, DARK) + dot(113, 100, 3.5, DARK),
    line('M90 114q10 8 20 0', '#a4574a', 3),
  ])
}

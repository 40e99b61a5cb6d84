export type Point = readonly [east: number, north: number]

/** The lower south-western corner of a box, and its size. */
export type Box = readonly [x: number, y: number, z: number, dx: number, dy: number, dz: number]

/**
 * A solid: an outline that is extruded upwards. With `upright`, the outline is vertical (north, up)
 * and is extruded to the east.
 */
export interface Body {
  outline: readonly Point[]
  from: number
  length: number
  upright?: boolean
  colour: string
  /** Transparency, from 0 (opaque) to 1 (invisible). */
  clear?: number
}

export const rectangle = (x: number, y: number, dx: number, dy: number): Point[] => [
  [x, y],
  [x + dx, y],
  [x + dx, y + dy],
  [x, y + dy],
]

export const roundOutline = (x: number, y: number, radius: number, corners = 12): Point[] =>
  Array.from({ length: corners }, (_, index) => {
    const angle = (index / corners) * 2 * Math.PI
    return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)]
  })

export const boxBody = ([x, y, z, dx, dy, dz]: Box, colour: string): Body => ({
  outline: rectangle(x, y, dx, dy),
  from: z,
  length: dz,
  colour,
})

export interface Opening {
  kind: 'door' | 'window' | 'gate' | 'passage'
  /** Distance in metres from the beginning of the wall to the middle of the opening. */
  at: number
  width: number
  height: number
  sill?: number
  colour?: string
}

export interface Wall {
  name: string
  from: Point
  to: Point
  thickness: number
  height: number
  openings?: Opening[]
}

const FRAME = { width: 0.07, depth: 0.1, colour: '#55504b' }
const GLASS = '#b9d6e3'

/**
 * Returns a function that creates a box inside a wall, such as a part of a window. `z` is the
 * height at which the box begins, and `at` its distance from the start of the wall. The wall must
 * run east or north.
 */
export function boxInWall({ from, to }: Wall, at: number, length: number, thickness: number) {
  const runsEast = from[1] === to[1]
  const x = runsEast ? from[0] + at : from[0] - thickness / 2
  const y = runsEast ? from[1] - thickness / 2 : from[1] + at
  return (z: number, height: number): Box =>
    runsEast ? [x, y, z, length, thickness, height] : [x, y, z, thickness, length, height]
}

export const lengthOf = ({ from, to }: Wall) => to[0] - from[0] + to[1] - from[1]

/** Returns what fills an opening: a frame with a door leaf or with glass. */
export function fillingOf(wall: Wall, opening: Opening): Body[] {
  const { kind, at, width, height, sill = 0, colour = '#c9ab87' } = opening
  const left = at - width / 2
  const piece = (from: number, length: number, z: number, tall: number, depth = FRAME.depth) =>
    boxInWall(wall, left + from, length, depth)(sill + z, tall)
  const frame = (...box: Parameters<typeof piece>) => boxBody(piece(...box), FRAME.colour)
  const inner = width - 2 * FRAME.width
  const sides = [
    frame(0, FRAME.width, 0, height),
    frame(width - FRAME.width, FRAME.width, 0, height),
    frame(FRAME.width, inner, height - FRAME.width, FRAME.width),
  ]
  const leaf = (depth: number): Body =>
    boxBody(piece(FRAME.width, inner, 0, height - FRAME.width, depth), colour)
  if (kind === 'gate') return [...sides, leaf(0.06)]
  if (kind === 'door') return [...sides, leaf(0.045)]
  const panes = Math.max(1, Math.round(width / 1.3))
  const bars = Array.from({ length: panes - 1 }, (_, index) =>
    frame(((index + 1) * width) / panes - 0.03, 0.06, FRAME.width, height - 2 * FRAME.width),
  )
  const glass = boxBody(
    piece(FRAME.width, inner, FRAME.width, height - 2 * FRAME.width, 0.02),
    GLASS,
  )
  return [...sides, frame(FRAME.width, inner, 0, FRAME.width), ...bars, { ...glass, clear: 0.65 }]
}

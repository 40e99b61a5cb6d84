/*
 * Draws a room as one SVG string, chosen by room id. Each entry in the table pairs five colours
 * with a function that returns the markup of the furniture or scenery. `drawRoom` uses the first
 * three colours for the wall and the floor, then passes the whole palette to that function and
 * places its result on top. The drawing helpers return text that is simply concatenated, so what
 * comes later in an expression covers what came before. Nothing is kept between calls, and the
 * same id gives the same picture each time.
 */
import {
  WIDTH,
  HEIGHT,
  FLOOR,
  box,
  dot,
  shape,
  line,
  fade,
  svg,
  GLOW,
  glow,
  DARK,
  WOOD,
  CREAM,
  LEAF,
  hills,
  view,
  plant,
  pendant,
  floorLamp,
  bed,
  staircase,
} from './brush'

/**
 * The colours are told apart only by position, and all five are strings, so the compiler won't
 * notice two that are swapped. `drawRoom` reads the first three, while the scenes mostly skip to
 * the last two with empty slots in their parameter list. The studio also takes the second one, for
 * its sloping walls. Terrace, lawn and pool repeat their floor colour as a literal in a wide box
 * of their own, so a new floor colour has to be entered in both places.
 */
type Palette = [wall: string, wallBelow: string, floor: string, soft: string, accent: string]

/**
 * Returns the markup in painting order: cushions have to follow the sofa, and a wheel's hub its
 * tyre, or they would be hidden. Coordinates are absolute, so things that touch must be moved
 * together. The jars in the kitchen, for example, change `y` and height by the same amount to keep
 * standing on the shelf at 90: an even one starts at 56 and is 34 high, an odd one starts at 42
 * and is 48 high.
 */
type Scene = (palette: Palette) => string

/** The colours of each room, and a function that draws what stands in it, by room id. */
const rooms: Record<string, [Palette, Scene]> = {
  'living-room': [
    ['#e9c9b4', '#d9a58c', '#8d6a5b', '#5f7f8c', '#e39b5d'],
    ([, , , soft, accent]) =>
      view(90, 70, 230, 170) +
      floorLamp(690) +
      box(330, 270, 300, 110, soft, 26) +
      box(300, 310, 360, 84, soft, 26) +
      box(360, 296, 70, 60, accent, 12) +
      box(520, 296, 70, 60, CREAM, 12) +
      plant(200, 410, 1.2),
  ],
  kitchen: [
    ['#dfe5d8', '#bccbb8', '#9a8470', '#6d8f86', '#d98e5f'],
    ([, , , soft, accent]) =>
      box(70, 90, 260, 14, WOOD) +
      [100, 150, 205, 262]
        .map((x, n) =>
          box(x, 90 - 34 - (n % 2) * 14, 34, 34 + (n % 2) * 14, n % 2 ? accent : CREAM, 6),
        )
        .join('') +
      view(470, 80, 200, 130) +
      box(40, 270, 720, 18, CREAM, 4) +
      box(52, 288, 696, 150, soft, 6) +
      line('M230 300V430M410 300V430M590 300V430', '#58776f', 3) +
      pendant(250, 110, accent) +
      pendant(400, 110, accent),
  ],
  'dining-room': [
    ['#ecd9c0', '#d8b894', '#8a6652', '#7b8f74', '#c9694f'],
    ([, , , soft, accent]) =>
      view(520, 70, 190, 170) +
      pendant(330, 130, accent) +
      [170, 440].map((x) => box(x, 260, 56, 160, soft, 14)).join('') +
      box(130, 320, 410, 20, WOOD, 8) +
      box(170, 340, 16, 100, WOOD, 4) +
      box(486, 340, 16, 100, WOOD, 4) +
      dot(330, 300, 24, accent) +
      plant(700, 420),
  ],
  hall: [
    ['#e3d6e0', '#c4b1c6', '#7d6a78', '#7a86a8', '#d9a15f'],
    ([, , , soft, accent]) =>
      box(320, 100, 160, 290, soft, 8) +
      box(344, 126, 112, 90, '#ffe9bd', 8) +
      dot(460, 260, 8, accent) +
      box(90, 140, 130, 10, WOOD) +
      box(104, 150, 46, 130, accent, 16) +
      box(160, 150, 42, 110, '#7f9a8d', 16) +
      dot(640, 190, 62, CREAM) +
      dot(640, 190, 52, '#cfe0e6') +
      box(560, 320, 160, 14, WOOD) +
      plant(640, 322, 0.6),
  ],
  'utility-room': [
    ['#d7e3ea', '#b4c9d6', '#8793a0', '#f2f5f7', '#5f8fb0'],
    ([, , , soft, accent]) =>
      [200, 420]
        .map(
          (x) =>
            box(x, 210, 180, 210, soft, 14) +
            dot(x + 90, 325, 62, accent) +
            dot(x + 90, 325, 48, '#23394a', 0.75) +
            dot(x + 150, 236, 8, accent),
        )
        .join('') +
      box(180, 130, 440, 12, WOOD) +
      [210, 270, 340, 520].map((x, n) => box(x, 82, 42, 48, n % 2 ? accent : CREAM, 8)).join(''),
  ],
  garage: [
    ['#cfd3d8', '#a9b0b8', '#70757c', '#e8eaec', '#c95f4c'],
    ([, , , soft, accent]) =>
      box(180, 90, 440, 290, soft, 6) +
      line('M180 160H620M180 230H620M180 300H620', '#c3c9cf', 4) +
      shape('M210 400q0 -50 60 -54l50 -54q10 -12 30 -12h130q20 0 32 12l46 54q42 6 42 54Z', accent) +
      shape('M336 344l34 -42h50v42ZM432 344v-42h44l34 42Z', '#dcecf2') +
      dot(290, 402, 34, DARK) +
      dot(520, 402, 34, DARK) +
      dot(290, 402, 14, soft) +
      dot(520, 402, 14, soft),
  ],
  bedroom: [
    ['#c9cfe3', '#a3abc9', '#6f6684', '#7d86b3', '#e7b27d'],
    ([, , , soft, accent]) =>
      view(430, 60, 260, 160) +
      glow(110, 250, 130) +
      box(76, 330, 70, 90, WOOD) +
      shape('M88 300l10 -46h28l10 46Z', CREAM) +
      box(108, 300, 6, 30, DARK) +
      bed(180, 500, soft, accent),
  ],
  nursery: [
    ['#f3d9d2', '#e6b8b3', '#b08d83', '#9cc0b4', '#f0a860'],
    ([, , , soft, accent]) =>
      line('M400 0V70M330 92L400 70L470 92', DARK, 3) +
      dot(330, 112, 20, accent) +
      dot(400, 122, 20, soft) +
      dot(470, 112, 20, '#f7e08d') +
      [
        [110, 90],
        [200, 150],
        [620, 100],
        [710, 170],
        [580, 200],
      ]
        .map(([x = 0, y = 0]) => dot(x, y, 7, '#fff5df'))
        .join('') +
      box(260, 250, 290, 14, CREAM) +
      Array.from({ length: 10 }, (_, n) => box(270 + n * 29, 262, 9, 130, CREAM, 4)).join('') +
      box(260, 350, 290, 50, soft, 10) +
      dot(660, 370, 46, WOOD) +
      dot(660, 310, 32, WOOD) +
      dot(636, 284, 12, WOOD) +
      dot(684, 284, 12, WOOD),
  ],
  bathroom: [
    ['#cfe6e4', '#a4cdcb', '#7ba3a3', '#ffffff', '#e0a777'],
    ([, , , soft, accent]) =>
      dot(230, 170, 80, CREAM) +
      dot(230, 170, 68, '#e6f4f5') +
      box(150, 290, 160, 16, WOOD) +
      shape('M180 290q6 -30 50 -30t50 30Z', soft) +
      shape('M390 300h330q0 120 -80 120H470q-80 0 -80 -120Z', soft) +
      box(376, 290, 360, 16, CREAM, 8) +
      [450, 500, 560, 610, 660]
        .map((x, n) => dot(x, 280 - (n % 2) * 12, 20 + (n % 3) * 4, '#ffffff', 0.85))
        .join('') +
      box(110, 330, 40, 90, accent, 8) +
      plant(690, 290, 0.7),
  ],
  landing: [
    ['#e8dcc8', '#cdb99b', '#8c7560', '#b99c7c', '#7d94a5'],
    ([, , , soft, accent]) =>
      view(90, 80, 170, 200) + staircase(soft) + line('M330 330L730 30', accent, 10),
  ],
  studio: [
    ['#dcd3c6', '#bfb09c', '#84705d', '#6a7f94', '#d98b52'],
    ([, wall, , soft, accent]) =>
      shape('M0 0H330L0 230ZM800 0H470L800 230Z', wall) +
      view(330, 60, 150, 130) +
      box(200, 300, 420, 18, WOOD) +
      box(230, 318, 14, 112, DARK) +
      box(580, 318, 14, 112, DARK) +
      box(330, 206, 170, 84, DARK, 8) +
      box(338, 214, 154, 66, soft, 4) +
      glow(560, 240, 90) +
      line('M560 300V240L530 214', accent, 6) +
      plant(250, 302, 0.6),
  ],
  'guest-room': [
    ['#d6e0cf', '#b3c4a8', '#85796a', '#a7b98f', '#d9836a'],
    ([, , , soft, accent]) =>
      view(480, 70, 190, 150) + bed(150, 420, soft, accent) + plant(690, 420, 1.1),
  ],
  'front-garden': [
    ['#f4c8a4', '#e99f8b', '#7f9a74', '#f3e6d6', '#b9574d'],
    ([, , , soft, accent]) =>
      hills(280) +
      box(250, 190, 320, 190, soft, 4) +
      shape('M220 200L410 80L600 200Z', accent) +
      box(376, 270, 70, 110, DARK, 6) +
      [280, 490].map((x) => box(x, 230, 60, 60, '#ffe3a0', 4)).join('') +
      shape('M376 380h70l90 120H290Z', '#d9c6ae') +
      glow(410, 260, 150) +
      [90, 160, 650, 730].map((x, n) => dot(x, 380 - (n % 2) * 14, 54, LEAF)).join(''),
  ],
  terrace: [
    ['#f2b58f', '#c98298', '#9a7358', '#f7e3c4', '#6b8f86'],
    ([, , , soft, accent]) =>
      hills(240) +
      box(0, 370, WIDTH, 130, '#9a7358', 0) +
      line('M0 400H800M0 432H800M0 466H800', '#84604a', 3) +
      line('M0 60Q200 130 400 70T800 60', DARK, 3) +
      [60, 150, 240, 330, 420, 510, 600, 690, 760]
        .map((x) => {
          // Lets the lamps follow a wave between 76 and 108. `Math.sin` takes radians, so dividing
          // by 60 makes one full wave about 377 units long: the lamp at x = 60 gets sin(1) ≈ 0.84
          // and y ≈ 105, the one at x = 240 gets sin(4) ≈ -0.76 and y ≈ 80. The cable is a
          // separate fixed path, so changing one doesn't move the other.
          const y = 92 + 16 * Math.sin(x / 60)
          // The halo has to come before the bulb, which shares its centre, so that the small
          // bright dot stays on top.
          return glow(x, y, 34) + dot(x, y, 8, '#fff0c2')
        })
        .join('') +
      box(300, 320, 200, 12, soft) +
      box(392, 332, 14, 90, DARK) +
      box(200, 330, 70, 90, accent, 12) +
      box(530, 330, 70, 90, accent, 12),
  ],
  lawn: [
    ['#bfe0ea', '#e9f1da', '#86ac75', '#f6fbff', '#4f7a5d'],
    ([, , , soft, accent]) =>
      dot(640, 110, 44, '#fff2c4') +
      dot(200, 120, 34, soft) +
      dot(244, 108, 44, soft) +
      dot(292, 122, 32, soft) +
      hills(280) +
      box(0, 390, WIDTH, 110, '#86ac75', 0) +
      [
        [140, 300],
        [690, 320],
      ]
        .map(
          ([x = 0, y = 0]) =>
            box(x - 8, y, 16, 110, WOOD, 4) +
            dot(x, y - 20, 70, accent) +
            dot(x - 44, y + 16, 44, accent) +
            dot(x + 44, y + 16, 44, accent),
        )
        .join(''),
  ],
  pool: [
    ['#bfe3ee', '#f5ead6', '#e3cfb3', '#58b4cf', '#e9835f'],
    ([, , , soft, accent]) =>
      hills(230) +
      box(0, 340, WIDTH, 160, '#e3cfb3', 0) +
      shape('M120 380H680L770 500H30Z', soft) +
      line(
        'M180 420q40 -14 80 0t80 0t80 0t80 0M150 456q40 -14 80 0t80 0t80 0t80 0t80 0',
        '#c8edf6',
        5,
      ) +
      line('M640 230V350', DARK, 6) +
      shape('M540 240q100 -90 200 0Z', accent) +
      shape('M606 240q34 -86 68 0Z', CREAM) +
      box(590, 336, 110, 14, CREAM),
  ],
}

/**
 * Taken from the table once, when the module loads, so a new room appears here without further
 * work. The names keep the order of the table. `initialRecords.ts` builds the picture addresses of
 * its rooms from the same ids, so an id has to be renamed in both files.
 */
export const roomNames = Object.keys(rooms)

/**
 * Expects an id from `roomNames`. There is no fallback picture: for an id that isn't in the table,
 * taking the entry apart throws a TypeError, so callers have to check ids that come from outside.
 */
export function drawRoom(id: string): string {
  // The exclamation mark only satisfies the compiler and checks nothing at run time.
  const [palette, scene] = rooms[id]!
  // `soft` and `accent` are left out here because only the scenes use them.
  const [wall, wallBelow, floor] = palette
  // The order of the list matters. The wall fills the whole picture and the floor then covers it
  // from `FLOOR` downwards, so the wall's gradient runs on behind the floor. The scene comes last
  // and may cover both, as the outdoor ones do with their hills and ground. The wall box refers to
  // its gradient by the id `wall`, so that name has to match the one given to `fade`.
  return svg(WIDTH, HEIGHT, [
    `<defs>${fade('wall', wall, wallBelow)}${fade('sky', '#f7c59f', '#c9d9e4')}${GLOW}</defs>`,
    box(0, 0, WIDTH, HEIGHT, 'url(#wall)', 0),
    box(0, FLOOR, WIDTH, HEIGHT - FLOOR, floor, 0),
    scene(palette),
  ])
}

/*
 * Builds 800 by 600 scenes from simple shapes, so that one motif yields several pictures. A view
 * number becomes a variation, which the motif's function uses to shift objects, colours or counts,
 * and which also decides the section shown. The sky goes first and the motif's pieces follow in
 * string order, so later shapes cover earlier ones. Nothing is random: the same motif, view and
 * frame give the same markup.
 */
import { box, dot, line, shape } from './brush'

/* Draws the photos in the household's gallery. */

const [WIDTH, HEIGHT] = [800, 600]

/**
 * Each look needs a pair of colours in `skies`; the Record type there makes the compiler insist on
 * it.
 */
type Look = 'day' | 'evening' | 'night' | 'snow' | 'indoors'

/**
 * The first colour is the top of the sky and the second the bottom. `drawPhoto` unpacks them in
 * this order.
 */
const skies: Record<Look, [string, string]> = {
  day: ['#7fbfe6', '#f3ecd8'],
  evening: ['#5d6aa8', '#f6b184'],
  night: ['#141b3c', '#4b4a7c'],
  snow: ['#a9c3d6', '#eef2f4'],
  indoors: ['#e9cdb2', '#cfa184'],
}

/** `variation` is 0 to 1 and makes each picture a little different. */
type Motif = [look: Look, draw: (variation: number) => string]

/**
 * Joins without a separator, so the result can be added to other pieces with a plus. The index
 * starts at 0, and a count of 0 gives an empty string.
 */
const times = (count: number, draw: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => draw(index)).join('')

/**
 * `y` is the height at the left edge, and the peaks are multiples of `rise` above it. The highest,
 * at x 340, is 1.35 times `rise`: for `ridge(330, 150, …)` that is 330 - 202.5 = 127.5. The fill
 * reaches down to 600, so water or ground has to be added after it.
 */
const ridge = (y: number, rise: number, fill: string) =>
  shape(
    `M0 ${y}L120 ${y - rise}L210 ${y - rise * 0.4}L340 ${y - rise * 1.35}L470 ${y - rise * 0.3}L600 ${y - rise}L720 ${y - rise * 0.5}L800 ${y - rise * 0.8}V600H0Z`,
    fill,
  )
/**
 * A soft wave that bulges up left of x 430 and dips to the right of it, because T mirrors the
 * control point. It is filled down to the bottom edge and hides what was drawn there before.
 */
const ground = (y: number, fill: string) =>
  shape(`M0 ${y}Q220 ${y - 46} 430 ${y}T800 ${y - 12}V600H0Z`, fill)
/**
 * `x` is the middle of the tree and `y` its foot. The trunk goes slightly below `y`, so a ground
 * drawn afterwards can cover its end.
 */
const fir = (x: number, y: number, size: number, fill: string) =>
  box(x - size * 0.05, y - size * 0.1, size * 0.1, size * 0.14, '#6b4d40', 2) +
  times(3, (part) => {
    // Three tiers from top to bottom, each lower and wider than the last. With size 100 their tips
    // are 95, 69 and 43 above the foot, and their half widths 20, 29 and 38. Each is 40 tall, so
    // they overlap by 14.
    const [top, wide] = [y - size * (0.95 - part * 0.26), size * (0.2 + part * 0.09)]
    return shape(`M${x} ${top}l${wide} ${size * 0.4}h${-2 * wide}Z`, fill)
  })

/**
 * The keys are the names that `drawPhoto` accepts, and `motifNames` is derived from them, so a new
 * entry needs no second list. A motif leaves out the sky, but must cover the lower part itself if
 * the gradient shouldn't show there.
 */
const motifs: Record<string, Motif> = {
  lake: [
    'day',
    (variation) =>
      dot(560 + variation * 120, 130, 48, '#fff4d0') +
      ridge(330, 150, '#8da9bd') +
      ridge(360, 90, '#6f93a0') +
      box(0, 350, WIDTH, 250, '#5b9db4', 0) +
      times(6, (n) => line(`M${60 + n * 120} ${392 + n * 30}h${70 + n * 8}`, '#8fc3d2', 5)) +
      shape(`M${230 + variation * 200} 452h170l-30 42h-112Z`, '#c9563f') +
      shape(`M${312 + variation * 200} 290v150h-80Z`, '#fbf4e6') +
      shape(`M${322 + variation * 200} 310v130h60Z`, '#f0d9b5'),
  ],
  beach: [
    'day',
    (variation) =>
      dot(150 + variation * 60, 110, 52, '#fff4d0') +
      box(0, 250, WIDTH, 150, '#4fa9c4', 0) +
      shape('M0 330q100 -24 200 0t200 0t200 0t200 0v60H0Z', '#7cc3d4') +
      shape('M0 378q130 -30 270 0t270 0t260 -4V600H0Z', '#f0d8a8') +
      line(`M${420 + variation * 120} 290L${446 + variation * 120} 520`, '#8a6652', 9) +
      shape(`M${270 + variation * 120} 330q130 -150 300 -34Z`, '#e2654d') +
      shape(`M${340 + variation * 120} 318q66 -96 134 -42Z`, '#fbeedd') +
      box(210, 494, 190, 34, '#5f8fb0', 14) +
      dot(620, 520, 30, '#f3c44f') +
      shape('M592 512q28 -16 56 0v14q-28 -14 -56 0Z', '#ffffff'),
  ],
  balloons: [
    'evening',
    (variation) =>
      ground(480, '#5d7f78') +
      ground(530, '#46655f') +
      [
        [230, 170, 1, '#e2654d', '#f7d9a2'],
        [560, 130, 0.72, '#4f86a8', '#fbeedd'],
        [440, 310, 0.46, '#e3a13f', '#c9563f'],
      ]
        .map(([x, y, size, fill, stripe]) => {
          // The rows mix numbers and strings, so TypeScript sees each item as either, hence the
          // conversions. `left` is the middle of the balloon and `top` the height of its widest
          // part, not its upper edge.
          const [left, top, s] = [
            Number(x) + variation * 70,
            Number(y) + variation * 40,
            Number(size),
          ]
          // Fabric and stripe both end 134 * s below `top` (the stripe starts at -94 and is 228
          // long), and the basket hangs from 152. Change these together, or the parts no longer
          // line up.
          return (
            shape(
              `M${left - 100 * s} ${top}a${100 * s} ${100 * s} 0 0 1 ${200 * s} 0q0 ${70 * s} ${-74 * s} ${134 * s}h${-52 * s}q${-74 * s} ${-64 * s} ${-74 * s} ${-134 * s}Z`,
              String(fill),
            ) +
            shape(
              `M${left - 34 * s} ${top - 94 * s}q34 -12 ${68 * s} 0q${24 * s} ${120 * s} ${-8 * s} ${228 * s}h${-52 * s}q${-32 * s} ${-108 * s} ${-8 * s} ${-228 * s}Z`,
              String(stripe),
            ) +
            box(left - 20 * s, top + 152 * s, 40 * s, 30 * s, '#7a4f3a', 5)
          )
        })
        .join(''),
  ],
  forest: [
    'evening',
    (variation) =>
      dot(400 + variation * 200, 190, 60, '#ffe3b0') +
      ground(380, '#b5794e') +
      times(9, (n) => {
        // The remainder staggers the trees over three depths: 420, 454 and 488.
        const [x, y] = [40 + n * 92 + variation * 30, 420 + (n % 3) * 34]
        // The variation moves the sequence of colours along. At 0.1, 0.9 rounds to 1, so the first
        // tree gets the second colour.
        const fill = ['#d9753b', '#e3a13f', '#b8503a', '#8f8a44'][
          (n + Math.round(variation * 9)) % 4
        ]!
        // The trunk comes before the three circles of leaves, which hide its upper end.
        return (
          box(x - 8, y - 120, 16, 130, '#5f4438', 4) +
          dot(x, y - 150, 58, fill) +
          dot(x - 34, y - 116, 38, fill) +
          dot(x + 36, y - 112, 40, fill)
        )
      }) +
      shape('M330 600q40 -90 60 -130h50q40 60 110 130Z', '#e0bd8f'),
  ],
  snowman: [
    'snow',
    (variation) =>
      ridge(400, 70, '#c5d6e0') +
      times(5, (n) => fir(70 + n * 180, 430 + (n % 2) * 24, 170 + variation * 50, '#5f8577')) +
      ground(440, '#fafcfd') +
      dot(400, 470, 92, '#ffffff') +
      dot(400, 350, 66, '#ffffff') +
      dot(400, 256, 48, '#ffffff') +
      box(352, 208, 96, 12, '#3b3346', 4) +
      box(368, 150, 64, 62, '#3b3346', 6) +
      box(368, 190, 64, 12, '#c9563f', 0) +
      dot(384, 250, 5, '#3b3346') +
      dot(416, 250, 5, '#3b3346') +
      shape('M400 260l52 10l-52 8Z', '#e8863c') +
      shape('M352 296q48 26 96 0v20q-48 26 -96 0Z', variation > 0.5 ? '#4f86a8' : '#c9563f') +
      times(40, (n) => dot((n * 137 + variation * 400) % 800, (n * 83) % 560, 4, '#ffffff', 0.85)),
  ],
  tree: [
    'indoors',
    (variation) =>
      box(0, 470, WIDTH, 130, '#8d6a5b', 0) +
      box(90, 110, 170, 220, '#fbeedd', 8) +
      box(104, 124, 142, 192, '#27305c', 4) +
      dot(210, 160, 16, '#f7e8bd') +
      fir(470, 520, 440, '#3f7259') +
      times(16, (n) => {
        // The baubles go down in steps of 20, from 150 to 450, while the sine swings them from
        // side to side. The swing grows from 20 to 125 because the tree widens towards the bottom;
        // the variation only shifts the phase.
        const [down, side] = [150 + n * 20, Math.sin(n * 2.4 + variation * 6) * (20 + n * 7)]
        return dot(470 + side, down, 10, ['#e2654d', '#f3c44f', '#9cc7e0'][n % 3]!)
      }) +
      shape('M470 66l12 30h32l-26 20l10 32l-28 -20l-28 20l10 -32l-26 -20h32Z', '#ffd76a') +
      box(590, 470, 96, 76, '#c9563f') +
      box(632, 470, 12, 76, '#fbeedd', 0) +
      box(286, 490, 80, 56, '#4f86a8') +
      box(286, 510, 80, 10, '#f3c44f', 0),
  ],
  cake: [
    'indoors',
    (variation) => {
      // The five views give 2, 3, 4, 5 and 6 candles.
      const candles = 1 + Math.round(variation * 6)
      return (
        times(7, (n) =>
          shape(
            `M${20 + n * 112} 40h96l-48 74Z`,
            ['#e2654d', '#f3c44f', '#5f9fb0', '#7fa66b'][n % 4]!,
          ),
        ) +
        line('M0 40Q400 66 800 40', '#fbeedd', 4) +
        box(0, 470, WIDTH, 130, '#f4e6d6', 0) +
        box(210, 452, 380, 26, '#ffffff', 13) +
        box(250, 320, 300, 140, '#f1b7b1', 18) +
        shape(
          'M250 350q0 -34 30 -34h240q30 0 30 34q-25 40 -50 0q-25 40 -50 0q-25 40 -50 0q-25 40 -50 0q-25 40 -50 0q-25 40 -50 0Z',
          '#fffaf2',
        ) +
        times(candles, (n) => {
          // Keeps the row centred on the cake at x 400, with 36 between candles. Two stand at 382
          // and 418; six reach from 310 to 490, still within the cake's 250 to 550.
          const x = 400 + (n - (candles - 1) / 2) * 36
          return (
            dot(x, 236, 34, '#ffe3a0', 0.4) +
            box(x - 5, 258, 10, 60, '#5f9fb0', 3) +
            shape(`M${x} 222q14 22 0 34q-14 -12 0 -34Z`, '#f5a33c')
          )
        })
      )
    },
  ],
  cat: [
    'indoors',
    (variation) => {
      // The factor is just under 3, so even a variation of 1 stays on the last index. Views 0 and
      // 1 get the first fur, view 2 the second, and views 3 and 4 the third.
      const fur = ['#d98f4a', '#6b6570', '#f0e4d3'][Math.floor(variation * 2.99)]!
      return (
        box(150, 60, 500, 330, '#fbeedd', 12) +
        box(170, 80, 460, 290, '#a8d0e2', 6) +
        shape('M170 330q120 -70 240 -20t220 -10v70H170Z', '#7fa66b') +
        line('M400 80V370', '#fbeedd', 12) +
        box(100, 390, 600, 30, '#fffaf2', 6) +
        line(`M530 380q90 10 70 80q-10 40 20 50`, fur, 24) +
        shape('M320 392q-10 -150 110 -160q120 10 118 160Z', fur) +
        dot(384, 214, 62, fur) +
        shape('M330 196l0 -70l44 34ZM438 196l0 -70l-44 34Z', fur) +
        dot(364, 208, 8, '#2e2a33') +
        dot(406, 208, 8, '#2e2a33') +
        shape('M377 226h16l-8 10Z', '#c9756b') +
        line('M340 230h-34M340 240l-32 10M430 230h34M430 240l32 10', '#ffffff', 3)
      )
    },
  ],
  town: [
    'night',
    (variation) =>
      times(30, (n) =>
        dot((n * 211 + variation * 300) % 800, (n * 67) % 240, 2.5, '#ffffff', 0.8),
      ) +
      dot(640 - variation * 120, 110, 40, '#fdf0c8') +
      times(9, (n) => {
        // Heights range from 150 to just under 300. The lowest window ends 130 below the top of
        // the house, so even the smallest house has room for all three rows.
        const [x, high] = [n * 92 - 14, 150 + ((n * 71 + variation * 160) % 150)]
        // SVG counts y downwards, so the height is subtracted from the base line at 500. The
        // street, added later from 494, covers the feet of the houses.
        const top = 500 - high
        // Six windows in two columns and three rows. Those whose sum is divisible by 3 stay dark,
        // which makes two dark and four lit in each house, in places that change with house and
        // view.
        return (
          box(x, top, 88, high, ['#39406e', '#2e3560', '#454a7a'][n % 3]!, 2) +
          shape(`M${x - 4} ${top}l48 -44l48 44Z`, '#25294c') +
          times(6, (pane) =>
            (pane + n + Math.round(variation * 5)) % 3
              ? box(
                  x + 14 + (pane % 2) * 36,
                  top + 20 + Math.floor(pane / 2) * 42,
                  22,
                  26,
                  '#ffd88a',
                  3,
                )
              : '',
          )
        )
      }) +
      box(0, 494, WIDTH, 106, '#1d2748', 0) +
      times(12, (n) => line(`M${40 + n * 66} ${516 + (n % 4) * 18}h34`, '#c99f62', 4)),
  ],
  tulips: [
    'day',
    (variation) =>
      ground(330, '#9cc184') +
      box(560, 200, 60, 140, '#fbeedd', 4) +
      shape('M550 200h80l-40 -46Z', '#c9563f') +
      line(
        `M590 190l${80 - variation * 60} ${-70 + variation * 20}M590 190l-80 60M590 190l60 70M590 190l-66 -70`,
        '#6b4d40',
        7,
      ) +
      times(5, (row) =>
        times(13, (n) => {
          // Odd rows move by 34, half the spacing, so the flowers stand in the gaps. Rows further
          // down are larger, from 0.7 to 1.34, and are drawn later, so near flowers cover distant
          // ones.
          const [x, y, size] = [n * 68 - 20 + (row % 2) * 34, 400 + row * 42, 0.7 + row * 0.16]
          // One colour per row: a sixth row would need a sixth colour here.
          const fill = ['#e2654d', '#f3c44f', '#e792a8', '#fffaf2', '#8b6db5'][row]!
          // The stem goes first, since the blossom reaches 14 * size below `y` and covers its
          // upper end.
          return (
            line(`M${x} ${y + 50 * size}V${y}`, '#4f8a5a', 6 * size) +
            shape(
              `M${x - 17 * size} ${y - 26 * size}l${10 * size} ${12 * size}l${7 * size} ${-16 * size}l${7 * size} ${16 * size}l${10 * size} ${-12 * size}q${4 * size} ${40 * size} ${-17 * size} ${40 * size}q${-21 * size} 0 ${-17 * size} ${-40 * size}Z`,
              fill,
            )
          )
        }),
      ),
  ],
  tent: [
    'night',
    (variation) =>
      times(40, (n) =>
        dot((n * 173 + variation * 200) % 800, (n * 59) % 320, 2.5, '#ffffff', 0.85),
      ) +
      ridge(420, 130, '#2c3563') +
      times(7, (n) => fir(30 + n * 126, 470, 150 + ((n * 53) % 60), '#1f3a44')) +
      ground(470, '#2c4a42') +
      dot(300, 470, 170, '#f5a33c', 0.25) +
      shape('M120 520L300 300L480 520Z', '#e3a13f') +
      shape('M300 300L330 520H262Z', '#7a4f3a') +
      line('M560 530l70 -24M560 506l70 24', '#7a4f3a', 12) +
      shape('M594 410q44 60 22 100q-24 16 -46 -2q-20 -44 24 -98Z', '#f0703a') +
      shape('M596 456q22 34 8 54q-12 6 -24 0q-8 -26 16 -54Z', '#ffd76a'),
  ],
  breakfast: [
    'indoors',
    (variation) =>
      box(0, 0, WIDTH, HEIGHT, '#a5785c', 0) +
      times(5, (n) => line(`M0 ${60 + n * 120}H800`, '#946a50', 5)) +
      dot(380, 320, 200, '#fffaf2') +
      dot(380, 320, 164, '#f1e6d8') +
      times(4, (n) => dot(380 + n * 5, 336 - n * 16, 122 - n * 4, n % 2 ? '#e8b56c' : '#d99a50')) +
      dot(396, 270, 34, '#ffe9a8') +
      times(7, (n) =>
        dot(
          380 + Math.cos(n * 0.9 + variation * 6) * 84,
          300 + Math.sin(n * 0.9 + variation * 6) * 76,
          13,
          n % 2 ? '#c33f4b' : '#4c5aa0',
        ),
      ) +
      dot(670, 170, 84, '#5f9fb0') +
      dot(670, 170, 66, '#5a3a2a') +
      line('M752 170q44 0 30 44', '#5f9fb0', 16) +
      box(90, 120, 14, 380, '#d5d8dc', 7),
  ],
}

/**
 * In the order of the table above.
 */
export const motifNames = Object.keys(motifs)

/**
 * The size of the finished picture. It doesn't change the scene, only how much of the section
 * fits.
 */
interface Frame {
  width: number
  height: number
}

/** How many different pictures there are of each motif. */
export const VIEWS = 5

/** Draws one of the pictures of a motif, cropped to the frame. */
export function drawPhoto(motif: string, view: number, { width, height }: Frame): string {
  // A name that isn't in the table fails here, as undefined can't be unpacked. Callers should
  // choose from `motifNames`.
  const [look, draw] = motifs[motif]!
  const [top, bottom] = skies[look]
  // Takes the middle of each fifth: views 0 to 4 give 0.1, 0.3, 0.5, 0.7 and 0.9. A view outside
  // that range leaves 0 to 1, and lookups such as the cat's fur can then run out of colours.
  const variation = (view + 0.5) / VIEWS
  // Each picture shows another section of the scene, as real photos do.
  const [wide, high] = [WIDTH, HEIGHT].map((side) => side * (1 - ((variation * 7) % 1) * 0.28))
  // The section can't leave the canvas, because only the spare space is shared out. For view 0 it
  // is 643.2 by 482.4, starting at 47.04 and 70.56. The 0.6 cuts more from the sky than from the
  // foreground.
  const [left, above] = [(WIDTH - wide!) * ((variation * 13) % 1), (HEIGHT - high!) * 0.6]
  // With `slice`, the section fills the frame and the overhang is trimmed evenly: a square frame
  // loses an eighth of the width on each side. The sky rectangle must stay ahead of the motif, or
  // it would cover it.
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="${left} ${above} ${wide} ${high}" preserveAspectRatio="xMidYMid slice">`,
    `<defs><linearGradient id="sky" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient></defs>`,
    box(0, 0, WIDTH, HEIGHT, 'url(#sky)', 0),
    draw(variation),
    '</svg>',
  ].join('')
}

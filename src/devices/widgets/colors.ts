export type Channels = [red: number, green: number, blue: number]

/** Returns red, green and blue (0 to 255) of a colour in the form `#rrggbb` or `rgb(r, g, b)`. */
export function parseRgb(color: string): Channels | undefined {
  const parts = color.startsWith('#')
    ? /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i
        .exec(color)
        ?.slice(1)
        .map((pair) => parseInt(pair, 16))
    : /^rgb\((\d+),? *(\d+),? *(\d+)\)$/.exec(color)?.slice(1).map(Number)
  return parts as Channels | undefined
}

const darkText = 'rgb(24 24 27)'

/**
 * Returns the text colour for a background. If the background is a CSS variable, its brightness
 * can't be calculated, and the text is dark. This suits the colours of device classes, which are
 * all bright.
 */
export function textColorOn(color = ''): string {
  const [red, green, blue] = parseRgb(color) ?? [255, 255, 255]
  return 0.3 * red + 0.59 * green + 0.11 * blue > 115 ? darkText : 'white'
}

/** The colours of active grid cells, by name. */
const cellColors = {
  'yellow-400': 'rgb(250 204 21)',
  'green-400': 'rgb(74 222 128)',
  'blue-400': 'rgb(96 165 250)',
  'orange-400': 'rgb(251 146 60)',
  'amber-400': 'rgb(251 191 36)',
  'red-400': 'rgb(248 113 113)',
  'sky-400': 'rgb(56 189 248)',
}

export type CellColor = keyof typeof cellColors

export const cellColor = (name?: CellColor): string =>
  (name && cellColors[name]) ?? cellColors['amber-400']

export const DEFAULT_COLOR = '#4285F4'

export const calendarPalette = [
  DEFAULT_COLOR,
  '#0F9D58',
  '#F4B400',
  '#DB4437',
  '#7B1FA2',
  '#E91E63',
  '#009688',
  '#FF5722',
  '#795548',
  '#607D8B',
  '#23D840',
  '#FF9800',
]

/**
 * Returns a dark text colour for pale backgrounds, and white for all others and for invalid
 * colours.
 */
export function contrastTextColor(color: unknown): string {
  const digits = typeof color === 'string' ? color.replace('#', '') : ''
  const [red, green, blue] = [0, 2, 4].map((at) => parseInt(digits.slice(at, at + 2), 16)) as [
    number,
    number,
    number,
  ]
  const luminance = (0.299 * red + 0.587 * green + 0.114 * blue) / 255
  return luminance > 0.5 ? '#1a1a1a' : '#ffffff'
}

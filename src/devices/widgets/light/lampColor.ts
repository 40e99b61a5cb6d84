import { parseRgb } from '../colors'

/*
 * Lamps report their colour as `#rrggbb`, as `255, 170, 0` or as an array of three numbers. The app
 * always sends `#rrggbb`.
 */

const hex = (channels: readonly number[]) =>
  `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`

/** Returns the reported colour for use in CSS, or undefined if it can't be parsed. */
export function lampColor(value: unknown): string | undefined {
  if (typeof value === 'string' && value.startsWith('#')) return value
  const parts = typeof value === 'string' ? value.split(',').map(parseFloat) : value
  if (!Array.isArray(parts) || parts.length < 3) return undefined
  const channels = parts.slice(0, 3)
  return channels.every((part) => part >= 0 && part <= 255) ? hex(channels) : undefined
}

/** Returns the fully saturated colour for a hue from 0 to 360. */
export function colorOfHue(hue: number): string {
  const channel = (offset: number) => {
    const place = (offset + hue / 60) % 6
    return 255 * (1 - Math.max(0, Math.min(place, 4 - place, 1)))
  }
  return hex([channel(5), channel(3), channel(1)])
}

/** Returns the hue of a colour, from 0 to 360. It is 0 for greys. */
export function hueOfColor(color: string): number {
  const [red, green, blue] = parseRgb(color) ?? [0, 0, 0]
  const top = Math.max(red, green, blue)
  const span = top - Math.min(red, green, blue)
  if (!span) return 0
  const sixth =
    top === red
      ? (green - blue) / span
      : top === green
        ? 2 + (blue - red) / span
        : 4 + (red - green) / span
  return ((sixth + 6) % 6) * 60
}

/** Returns false for a whitish colour. Such a lamp is shown in the usual yellow. */
export function isColored(color: string): boolean {
  const channels = parseRgb(color)
  return !channels || Math.min(...channels) < 190
}

/**
 * Defines which theme colours each mode offers, how their swatches look, and how a custom hue
 * becomes a full set of grays. For a custom colour, `themeAttributes` passes the hue to
 * `generateGrayPalette`, which has `hslToRgb` compute one shade after another and returns them by
 * key. The other colours need no computing: they are expressed as a class name. Everything here is
 * a constant or a pure function, so no order of calls matters.
 */
export type ThemeMode = 'light' | 'dark'

/**
 * The literal types kept by `as const` make up `ThemeColor`. A colour added here therefore also
 * needs an entry in `themeColorSwatches`, or the code doesn't compile.
 */
export const darkThemeColors = [
  'default',
  'pink',
  'blue',
  'yellow',
  'green',
  'orange',
  'black',
  'custom',
] as const
export type ThemeColor = (typeof darkThemeColors)[number]
export const lightThemeColors: readonly ThemeColor[] = darkThemeColors.filter(
  (color) => color !== 'black',
)

/** Returns the colour, or the default one if this mode doesn't offer it. */
export function colorForMode(mode: ThemeMode, color: string | undefined): ThemeColor {
  // Searching the list also turns a plain string into a `ThemeColor`. In light mode, 'black' isn't
  // found and becomes 'default', as do undefined and unknown names.
  const colors = mode === 'dark' ? darkThemeColors : lightThemeColors
  return colors.find((offered) => offered === color) ?? 'default'
}

/**
 * Inline styles of the circle that shows a colour in the settings. Black has no `lightSwatch`,
 * because only dark mode offers it.
 */
export interface ThemeSwatch {
  label: string
  lightSwatch?: SwatchStyle
  darkSwatch: SwatchStyle
}

type SwatchStyle = { background: string; borderColor: string }

const swatchStyle = (background: string, borderColor: string): SwatchStyle => ({
  background,
  borderColor,
})

export const themeColorSwatches: Record<ThemeColor, ThemeSwatch> = {
  default: {
    label: 'Default',
    lightSwatch: swatchStyle('#ffffff', '#d4d4d4'),
    darkSwatch: swatchStyle('#1e293b', '#475569'),
  },
  pink: {
    label: 'Pink',
    lightSwatch: swatchStyle('#fce7f3', '#f9a8d4'),
    darkSwatch: swatchStyle('#831843', '#db2777'),
  },
  blue: {
    label: 'Blue',
    lightSwatch: swatchStyle('#e0f2fe', '#7dd3fc'),
    darkSwatch: swatchStyle('#0c4a6e', '#0284c7'),
  },
  yellow: {
    label: 'Yellow',
    lightSwatch: swatchStyle('#fef3c7', '#fcd34d'),
    darkSwatch: swatchStyle('#78350f', '#d97706'),
  },
  green: {
    label: 'Green',
    lightSwatch: swatchStyle('#d1fae5', '#6ee7b7'),
    darkSwatch: swatchStyle('#064e3b', '#059669'),
  },
  orange: {
    label: 'Orange',
    lightSwatch: swatchStyle('#ffedd5', '#fdba74'),
    darkSwatch: swatchStyle('#7c2d12', '#ea580c'),
  },
  black: { label: 'Black', darkSwatch: swatchStyle('#0a0a0a', '#525252') },
  custom: {
    label: 'Custom',
    lightSwatch: swatchStyle('linear-gradient(135deg, #f9a8d4, #7dd3fc, #fcd34d)', '#d4d4d4'),
    darkSwatch: swatchStyle('linear-gradient(135deg, #9d174d, #075985, #92400e)', '#525252'),
  },
}

export const grayShadeKeys = [
  '50',
  '100',
  '200',
  '300',
  '400',
  '500',
  '600',
  '700',
  '800',
  '900',
  '950',
] as const
export type GrayShade = (typeof grayShadeKeys)[number]
/** Each shade as its red, green and blue values, such as "255 241 246". */
export type GrayPalette = Record<GrayShade, string>

const createPalette = (shade: (index: number) => string) =>
  Object.fromEntries(grayShadeKeys.map((key, index) => [key, shade(index)])) as GrayPalette

/**
 * Both lists run parallel to `grayShadeKeys`, so the three must keep the same length and order.
 * Shade 500 has index 5, which gives a lightness of 46 and a saturation of 16.
 */
const lightness = [97, 93, 86, 76, 60, 46, 35, 25, 15, 9, 4]
const saturation = [40, 35, 30, 28, 20, 16, 14, 16, 20, 30, 50]

export function generateGrayPalette(hue: number): GrayPalette {
  return createPalette((index) => hslToRgb(hue, saturation[index]!, lightness[index]!).join(' '))
}

/**
 * Returns the class and styles that give an element a theme of its own. The element also needs the
 * attribute `data-theme`.
 */
export function themeAttributes(mode: ThemeMode, color: ThemeColor, customHue: number) {
  // Without a custom colour, the list is empty and so is `style`, whatever the hue is.
  const grays = color === 'custom' ? Object.entries(generateGrayPalette(customHue)) : []
  return {
    class: [mode === 'dark' && 'dark', color !== 'default' && `theme-${color}`],
    style: Object.fromEntries(grays.map(([shade, channels]) => [`--gray-${shade}`, channels])),
  }
}

export function hslToRgb(
  hue: number,
  saturationPercent: number,
  lightnessPercent: number,
): [number, number, number] {
  const l = lightnessPercent / 100
  // The farthest a channel can move from the lightness. It shrinks towards black and white, which
  // keeps the results between 0 and 255.
  const a = (saturationPercent / 100) * Math.min(l, 1 - l)
  const channel = (n: number) => {
    // Places the channel on a colour circle of 12 steps, 30 degrees each. With a hue of 200, a
    // saturation of 16 and a lightness of 46, `a` is 0.0736. Red has a `k` of 6.67 and gets 255 *
    // (0.46 - 0.0736), rounded to 99. Green and blue become 124 and 136.
    const k = (n + hue / 30) % 12
    return Math.round(255 * (l - a * Math.max(-1, Math.min(k - 3, 9 - k, 1))))
  }
  return [channel(0), channel(8), channel(4)]
}

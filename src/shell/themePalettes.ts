export type ThemeMode = 'light' | 'dark'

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

/** Inline styles of the preview circle; black has none in light mode. */
export interface ThemeSwatch {
  label: string
  lightSwatch?: SwatchStyle
  darkSwatch: SwatchStyle
}

type SwatchStyle = { background: string; borderColor: string }

const look = (background: string, borderColor: string): SwatchStyle => ({ background, borderColor })

export const themeColorSwatches: Record<ThemeColor, ThemeSwatch> = {
  default: {
    label: 'Default',
    lightSwatch: look('#ffffff', '#d4d4d4'),
    darkSwatch: look('#1e293b', '#475569'),
  },
  pink: {
    label: 'Pink',
    lightSwatch: look('#fce7f3', '#f9a8d4'),
    darkSwatch: look('#831843', '#db2777'),
  },
  blue: {
    label: 'Blue',
    lightSwatch: look('#e0f2fe', '#7dd3fc'),
    darkSwatch: look('#0c4a6e', '#0284c7'),
  },
  yellow: {
    label: 'Yellow',
    lightSwatch: look('#fef3c7', '#fcd34d'),
    darkSwatch: look('#78350f', '#d97706'),
  },
  green: {
    label: 'Green',
    lightSwatch: look('#d1fae5', '#6ee7b7'),
    darkSwatch: look('#064e3b', '#059669'),
  },
  orange: {
    label: 'Orange',
    lightSwatch: look('#ffedd5', '#fdba74'),
    darkSwatch: look('#7c2d12', '#ea580c'),
  },
  black: { label: 'Black', darkSwatch: look('#0a0a0a', '#525252') },
  custom: {
    label: 'Custom',
    lightSwatch: look('linear-gradient(135deg, #f9a8d4, #7dd3fc, #fcd34d)', '#d4d4d4'),
    darkSwatch: look('linear-gradient(135deg, #9d174d, #075985, #92400e)', '#525252'),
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
/** Each shade as three channels, "255 241 246". */
export type GrayPalette = Record<GrayShade, string>

const byShade = (shade: (index: number) => string) =>
  Object.fromEntries(grayShadeKeys.map((key, index) => [key, shade(index)])) as GrayPalette

function palette(shades: string): GrayPalette {
  const channels = shades.split(' | ')
  return byShade((index) => channels[index]!)
}

/* The style sheet holds the same scales; the previews of panel pages need them here. */
export const themeGrayPalettes: Record<Exclude<ThemeColor, 'custom'>, GrayPalette> = {
  default: palette(
    '249 250 251 | 243 244 246 | 229 231 235 | 209 213 219 | 156 163 175 | 107 114 128 | 75 85 99 | 55 65 81 | 31 41 55 | 17 24 39 | 3 7 18',
  ),
  pink: palette(
    '255 241 246 | 254 228 238 | 252 207 225 | 240 180 204 | 200 140 166 | 160 110 132 | 120 80 100 | 90 58 74 | 62 38 50 | 42 22 34 | 26 10 18',
  ),
  blue: palette(
    '240 247 255 | 224 238 254 | 199 222 252 | 168 200 240 | 130 162 200 | 100 128 160 | 72 96 124 | 50 70 96 | 34 50 72 | 20 32 50 | 10 16 28',
  ),
  yellow: palette(
    '255 252 240 | 254 248 220 | 252 240 190 | 245 225 160 | 210 190 125 | 170 152 96 | 130 114 70 | 96 84 50 | 66 58 34 | 44 38 20 | 24 20 8',
  ),
  green: palette(
    '240 253 245 | 220 250 232 | 190 242 210 | 156 224 182 | 118 190 145 | 86 152 112 | 60 116 82 | 42 86 60 | 28 60 42 | 16 40 26 | 6 22 12',
  ),
  orange: palette(
    '255 247 237 | 254 236 214 | 252 218 186 | 248 195 152 | 220 165 118 | 180 132 90 | 140 98 64 | 104 72 44 | 72 48 28 | 48 30 16 | 28 14 4',
  ),
  black: palette(
    '250 250 250 | 240 240 240 | 217 217 217 | 184 184 184 | 138 138 138 | 94 94 94 | 51 51 51 | 31 31 31 | 20 20 20 | 10 10 10 | 3 3 3',
  ),
}

const lightness = [97, 93, 86, 76, 60, 46, 35, 25, 15, 9, 4]
const saturation = [40, 35, 30, 28, 20, 16, 14, 16, 20, 30, 50]

export function generateGrayPalette(hue: number): GrayPalette {
  return byShade((index) => hslToRgb(hue, saturation[index]!, lightness[index]!).join(' '))
}

export function hslToRgb(
  hue: number,
  saturationPercent: number,
  lightnessPercent: number,
): [number, number, number] {
  const l = lightnessPercent / 100
  const a = (saturationPercent / 100) * Math.min(l, 1 - l)
  const channel = (n: number) => {
    const k = (n + hue / 30) % 12
    return Math.round(255 * (l - a * Math.max(-1, Math.min(k - 3, 9 - k, 1))))
  }
  return [channel(0), channel(8), channel(4)]
}

/*
 * The type of a sensor's value isn't reliable, so the value's name decides how it is shown. The
 * first rule with a word that the name contains applies.
 */

interface Rule {
  words: string[]
  icon?: string
  unit?: string
  scale?: [low: number, high: number]
}

const icons: Rule[] = [
  { words: ['temp'], icon: 'thermostat' },
  { words: ['humidity', 'moisture'], icon: 'water_drop' },
  { words: ['co2', 'carbon'], icon: 'air' },
  { words: ['motion', 'occupancy'], icon: 'sensors' },
  { words: ['light', 'lux'], icon: 'light_mode' },
  { words: ['pressure'], icon: 'compress' },
  { words: ['voltage', 'current', 'power'], icon: 'bolt' },
  { words: ['energy'], icon: 'electric_meter' },
]

const measures: Rule[] = [
  { words: ['temp'], unit: '°C', scale: [-10, 40] },
  { words: ['humidity'], unit: '%', scale: [0, 100] },
  { words: ['co2'], unit: 'ppm', scale: [400, 2000] },
  { words: ['pressure'], unit: 'hPa', scale: [950, 1050] },
  { words: ['voltage'], unit: 'V' },
  { words: ['current'], unit: 'A' },
  { words: ['power'], unit: 'W' },
  { words: ['energy'], unit: 'kWh' },
  { words: ['lux'], unit: 'lx', scale: [0, 1000] },
]

const ruleFor = (rules: Rule[], name: string) =>
  rules.find(({ words }) => words.some((word) => name.includes(word)))

/** Returns the colour of a level, depending on whether people find it comfortable. */
function levelColor(name: string, percent: number): string {
  if (name.includes('co2')) {
    return percent < 40 ? 'var(--c-good)' : percent < 70 ? 'var(--c-warn)' : 'var(--c-bad)'
  }
  if (name.includes('temp')) {
    return percent < 35 ? 'var(--c-cool)' : percent < 65 ? 'var(--c-good)' : 'var(--c-bad)'
  }
  if (name.includes('humidity')) {
    return percent < 30 || percent > 70 ? 'var(--c-warn)' : 'var(--c-good)'
  }
  return 'var(--c-accent)'
}

/**
 * Returns the value's own unit. Without one, returns the usual unit for the name, such as °C for
 * "temperature".
 */
export const unitOf = (name: string, unit?: string | null): string =>
  unit || (ruleFor(measures, name.toLowerCase())?.unit ?? '')

/**
 * Returns the position of a reading on a scale, in percent, and a colour. The scale depends on the
 * value's name, such as −10 to 40 °C for a temperature. Returns undefined if there is no scale for
 * the name or the unit.
 */
export function levelOf(valueName: string, reading: unknown, unit?: string | null) {
  const name = valueName.toLowerCase()
  const measure = ruleFor(measures, name)
  if (!measure?.scale || typeof reading !== 'number') return undefined
  if (unit && unit !== measure.unit) return undefined
  const [low, high] = measure.scale
  const percent = Math.min(100, Math.max(0, ((reading - low) / (high - low)) * 100))
  return { percent, color: levelColor(name, percent) }
}

export const iconOf = (valueName: string) =>
  ruleFor(icons, valueName.toLowerCase())?.icon ?? 'sensors'

/** `currentTemperature` becomes "Current Temperature". */
export function spacedName(valueName: string): string {
  const spaced = valueName.replace(/([a-z])([A-Z])/g, '$1 $2').trim()
  return spaced.charAt(0).toUpperCase() + spaced.slice(1)
}

/** Formats a reading for a tile, with one decimal at most. */
export function shortReading(reading: unknown): string {
  if (typeof reading === 'number') return String(Math.round(reading * 10) / 10)
  return typeof reading === 'object' ? JSON.stringify(reading) : String(reading)
}

import type { DeviceValue } from '@/devices/model/types'

export interface SpeedOption {
  value: number
  label: string
}

const numbered = (value: number): SpeedOption => ({ value, label: `Speed ${value}` })
const off: SpeedOption = { value: 0, label: 'Off' }

/** The steps that the hub names; else those that the device has values for; else three. */
export function speedOptions(named: SpeedOption[], values: DeviceValue[] = []): SpeedOption[] {
  if (named.length) return named
  const speeds = values
    .map(({ valueKey }) => /^speed_(\d+)$/.exec(valueKey)?.[1])
    .filter((number) => number !== undefined)
    .map(Number)
    .sort((a, b) => a - b)
  return [off, ...(speeds.length ? speeds : [1, 2, 3]).map(numbered)]
}

/** How long one turn takes at this share of the full speed, as CSS wants it. */
export const spinPeriod = (share: number): string => `${(3 - Math.min(share, 1) * 2.5).toFixed(2)}s`

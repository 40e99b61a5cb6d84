import { useSetpoint } from '@/devices/model/useSetpoint'
import type { Light } from './useLight'

/** The brightness that a hand asks for, sent once it rests. It would light a lamp that is switched off. */
export const useBrightness = ({ brightness, on, send, switchedOff }: Light) =>
  useSetpoint({
    reading: () => brightness.value ?? (on.value ? 100 : 0),
    send: (value: number) => send('brightness', value),
    rest: 300,
    overruled: () => switchedOff.value,
  })

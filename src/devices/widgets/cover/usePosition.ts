import { useSetpoint } from '@/devices/model/useSetpoint'
import type { Cover } from './useCover'

/** The position that a hand asks for: the cover follows it all the way. */
export const usePosition = ({ position, send }: Cover) =>
  useSetpoint({
    reading: () => position.value ?? 0,
    send: (value: number) => send('position', value),
  })

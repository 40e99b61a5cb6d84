import { useSetpoint } from '@/devices/model/useSetpoint'
import type { Cover } from './useCover'

/** The position that a hand asks for: the cover follows it all the way, or until it is stopped. */
export const usePosition = ({ position, send, stops }: Cover) =>
  useSetpoint({
    reading: () => position.value ?? 0,
    send: (value: number) => send('position', value),
    overruled: () => stops.value,
  })

import { useSetpoint } from '@/devices/model/useSetpoint'
import type { Cover } from './useCover'

/**
 * The model for a slider that sets a cover's position. Values are sent while the user is dragging.
 * If the user stops the cover, a value that has not been sent yet is dropped, because it would
 * start the cover again.
 */
export const useCoverPosition = ({ position, send, stopCount }: Cover) =>
  useSetpoint({
    reading: () => position.value ?? 0,
    send: (value: number) => send('position', value),
    cancelWhenChanged: () => stopCount.value,
  })

import { useSetpoint } from '@/devices/model/useSetpoint'
import type { Light } from './useLight'

/**
 * The model for a brightness slider. A value is sent when it has stopped changing. If the user
 * switches the light off before that, the value isn't sent, because it would switch the light on
 * again.
 */
export const useBrightness = ({ brightness, on, send, switchOffCount }: Light) =>
  useSetpoint({
    reading: () => brightness.value ?? (on.value ? 100 : 0),
    send: (value: number) => send('brightness', value),
    debounceMs: 300,
    cancelWhenChanged: () => switchOffCount.value,
  })

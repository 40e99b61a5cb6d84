import { whenever } from '@vueuse/core'
import { ref, type Ref } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import type { DeviceValueChange } from '@/devices/model/types'
import { useCamerasStore } from './useCamerasStore'

/**
 * Returns whether a camera detects motion. The camera's linked device (`deviceId`) reports when
 * motion begins and ends. `onReport` is called with each report.
 */
export function useCameraMotion(
  cameraId: () => string | number,
  onReport?: (hasMotion: boolean) => void,
): Ref<boolean> {
  const hasMotion = ref(false)
  const camera = () => useCamerasStore().getCamera(String(cameraId()))
  onHubEvent<DeviceValueChange>('device_value_changed', ({ deviceId, valueKey, value }) => {
    if (valueKey !== 'motion_detected' || !deviceId) return
    if (camera()?.deviceId !== deviceId) return
    hasMotion.value = value === true || value === 'true'
    onReport?.(hasMotion.value)
  })
  // The event for the end of the motion may have been missed while the hub was disconnected, so
  // assume that the motion has ended.
  onHubConnect(() => (hasMotion.value = false))
  // A disconnected camera can't report the end of the motion, so assume that it has ended.
  whenever(
    () => camera()?.connected === false,
    () => (hasMotion.value = false),
  )
  return hasMotion
}

import { whenever } from '@vueuse/core'
import { ref, type Ref } from 'vue'
import { onHubConnect, onHubEvent } from '@/core/hubEvents'
import type { DeviceValueChange } from '@/devices/model/types'
import { useCamerasStore } from './useCamerasStore'

/** Whether something moves at a camera, as its linked device tells; `heard` hears each time it does. */
export function useCameraMotion(
  cameraId: () => string | number,
  heard?: (isMoving: boolean) => void,
): Ref<boolean> {
  const isMoving = ref(false)
  const camera = () => useCamerasStore().getCamera(String(cameraId()))
  onHubEvent<DeviceValueChange>('device_value_changed', ({ deviceId, valueKey, value }) => {
    if (valueKey !== 'motion_detected' || !deviceId) return
    if (camera()?.deviceId !== deviceId) return
    isMoving.value = value === true || value === 'true'
    heard?.(isMoving.value)
  })
  // The movement may have ended while no events came, and nobody would ever say so.
  onHubConnect(() => (isMoving.value = false))
  // Nor does a camera that has gone off.
  whenever(
    () => camera()?.connected === false,
    () => (isMoving.value = false),
  )
  return isMoving
}

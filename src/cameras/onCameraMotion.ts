import { onHubEvent } from '@/core/hubEvents'
import type { DeviceValueChange } from '@/devices/model/types'
import { useCamerasStore } from './useCamerasStore'

/** Hears each time the device linked to a camera tells whether something moves. */
export function onCameraMotion(
  cameraId: () => string | number,
  heard: (isMoving: boolean) => void,
): void {
  onHubEvent<DeviceValueChange>('device_value_changed', ({ deviceId, valueKey, value }) => {
    if (valueKey !== 'motion_detected' || !deviceId) return
    const camera = useCamerasStore().getCamera(String(cameraId()))
    if (camera?.deviceId === deviceId) heard(value === true || value === 'true')
  })
}

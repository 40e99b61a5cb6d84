import { useToast } from '@/shell/useToast'
import { supportsAudio, supportsPtz } from './types'
import { useCameraModal } from './useCameraModal'
import { useCamerasStore } from './useCamerasStore'

/**
 * Opens the live dialog of a camera, unless the camera is locked or in privacy mode. To know that,
 * the list of cameras has to be loaded first.
 */
export async function openLiveDialog({
  cameraId,
  cameraName,
  hasPtz,
}: {
  cameraId: string | number
  cameraName?: string
  hasPtz?: boolean
}) {
  const cameras = useCamerasStore()
  if (!cameras.loaded) await cameras.initialize()
  const id = String(cameraId)
  if (cameras.error && !cameras.loaded) useToast().error(cameras.error)
  if (cameras.isLocked(id) || cameras.isPrivate(id)) return
  const camera = cameras.getCamera(id)
  useCameraModal().open({
    cameraId,
    cameraName: cameraName || 'Camera',
    hasPtz:
      hasPtz || supportsPtz(camera) || Boolean(camera?.ptzServiceUrl || camera?.ptz_service_url),
    hasAudio: supportsAudio(camera),
  })
}

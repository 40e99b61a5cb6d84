import { createOnce } from '@/core/createOnce'
import type { Camera } from '../../types'
import type { CameraWithSettings } from '../types'
import { readCameras } from '../useCameraList'
import { addCamera, changeCamera, type CameraForm } from './cameraForm'

/**
 * Returns a function that adds a camera. If the hub's response was lost, the function can be called
 * again without adding a second camera.
 */
export const createCameraAdder = (integrationId: string) =>
  createOnce<CameraForm, CameraWithSettings & { id: string }, Partial<Camera> | null>({
    async read() {
      const cameras = await readCameras(integrationId)
      return cameras.map((camera) => ({ ...camera, id: camera.cameraId }))
    },
    isSame: ({ cameraName, hostname, port }, tried) =>
      cameraName === tried.name && hostname === tried.hostname && port === tried.port,
    create: (form) => addCamera(integrationId, form),
    update: ({ cameraId }, form) => changeCamera(cameraId, form),
  })

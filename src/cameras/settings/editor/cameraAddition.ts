import { createOnce } from '@/core/createOnce'
import { heldNow } from '@/core/ownChanges'
import type { Camera } from '../../types'
import { readCameras } from '../useCameraList'
import { addCamera, changeCamera, type CameraForm } from './cameraForm'

/** For a form that adds one camera: a second try after a lost answer adds no second one. */
export const cameraAddition = (integrationId: string) =>
  createOnce<CameraForm, Partial<Camera> | null>({
    create: (form) => addCamera(integrationId, form),
    async find(tried) {
      const cameras = await heldNow(() => readCameras(integrationId))
      return cameras?.find((camera) =>
        tried.some(
          ({ name, hostname, port }) =>
            camera.cameraName === name && camera.hostname === hostname && camera.port === port,
        ),
      )
    },
    change: (camera, form) => changeCamera(camera!.cameraId!, form),
  })

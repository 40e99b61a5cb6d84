import type { SelfieSegmentation } from '@mediapipe/selfie_segmentation'
import { singleFlight } from '@/core/async'
import { resizeBitmap, sizeOf, type Bitmap } from '../bitmap'

declare global {
  interface Window {
    SelfieSegmentation?: typeof SelfieSegmentation
  }
}

/**
 * The build copies the files in this folder without changing their names, because they load each
 * other by name.
 */
const modelFolder = `${import.meta.env.BASE_URL}models/people/`

let loadedModel: SelfieSegmentation | undefined

const loadModel = singleFlight(async () => {
  if (loadedModel) return loadedModel
  await loadScript(`${modelFolder}selfie_segmentation.js`)
  const model = new window.SelfieSegmentation!({ locateFile: (name) => modelFolder + name })
  model.setOptions({ modelSelection: 0 })
  await model.initialize()
  return (loadedModel = model)
})

/** Returns a mask that is opaque where there are people. */
export async function findPeople(picture: HTMLCanvasElement): Promise<HTMLCanvasElement> {
  const model = await loadModel()
  let mask: HTMLCanvasElement | undefined
  model.onResults(({ segmentationMask }) => {
    // Copy the mask, because the model draws the next one into the same bitmap.
    mask = resizeBitmap(segmentationMask as Bitmap, sizeOf(picture))
  })
  model.reset()
  await model.send({ image: picture })
  if (!mask) throw new Error('The people in the picture could not be recognized')
  return mask
}

function loadScript(address: string) {
  return new Promise<void>((resolve, reject) => {
    const script = document.createElement('script')
    script.src = address
    script.onload = () => resolve()
    script.onerror = () => {
      script.remove()
      reject(new Error(`${address} could not be loaded`))
    }
    document.head.append(script)
  })
}

import type { SelfieSegmentation } from '@mediapipe/selfie_segmentation'
import { singleFlight } from '@/core/async'
import { resized, sizeOf, type Bitmap } from '../bitmap'

declare global {
  interface Window {
    SelfieSegmentation?: typeof SelfieSegmentation
  }
}

/**
 * The build copies the files in this folder without changing their names, because they load each
 * other by name.
 */
const folder = `${import.meta.env.BASE_URL}models/people/`

let finder: SelfieSegmentation | undefined

const prepare = singleFlight(async () => {
  if (finder) return finder
  await loadScript(`${folder}selfie_segmentation.js`)
  const made = new window.SelfieSegmentation!({ locateFile: (name) => folder + name })
  made.setOptions({ modelSelection: 0 })
  await made.initialize()
  return (finder = made)
})

/** Returns a mask that is opaque where there are people. */
export async function findPeople(picture: HTMLCanvasElement): Promise<HTMLCanvasElement> {
  const finder = await prepare()
  let mask: HTMLCanvasElement | undefined
  finder.onResults(({ segmentationMask }) => {
    // Copy the mask, because the model draws the next one into the same bitmap.
    mask = resized(segmentationMask as Bitmap, sizeOf(picture))
  })
  finder.reset()
  await finder.send({ image: picture })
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

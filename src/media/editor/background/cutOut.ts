import { drawOnCanvas, resizeBitmap, sizeOf, type Bitmap } from '../bitmap'
import { fitWithin } from '../geometry'
import { findPeople } from './people'

/**
 * The models get a copy of the picture that is scaled down to this size. A larger copy wouldn't
 * give a better result.
 */
const MODEL_INPUT = { width: 512, height: 512 }
/** A model's result only counts if the foreground covers at least this share of the picture. */
const MIN_SHARE = 0.01

/**
 * Don't shorten `import.meta.env.VITE_BACKGROUND_MODEL`: the build replaces exactly this text by
 * the variable's value. If the value is empty, the build leaves out the code that runs the model.
 */
const modelAddress: string | undefined = import.meta.env.VITE_BACKGROUND_MODEL

/**
 * Removes the background. Returns the foreground as a new picture, or a text for the user if none
 * was found. People are found by the built-in model; for everything else, a build can name another
 * model.
 */
export async function cutOut(picture: Bitmap): Promise<{ bitmap: Bitmap } | { refusal: string }> {
  const modelInput = resizeBitmap(picture, fitWithin(sizeOf(picture), MODEL_INPUT))
  const peopleMask = await findPeople(modelInput)
  if (opaqueShare(peopleMask) >= MIN_SHARE) return { bitmap: applyMask(picture, peopleMask) }
  if (!modelAddress) {
    return {
      refusal: 'No people were found. The background can only be removed around people here.',
    }
  }
  const subjectMask = await (await import('./subject')).findSubject(modelInput, modelAddress)
  if (opaqueShare(subjectMask) >= MIN_SHARE) return { bitmap: applyMask(picture, subjectMask) }
  return { refusal: 'Nothing in this picture stands out from the background.' }
}

const applyMask = (picture: Bitmap, mask: HTMLCanvasElement) => {
  const size = sizeOf(picture)
  return drawOnCanvas(size, (context) => {
    context.drawImage(picture, 0, 0)
    context.globalCompositeOperation = 'destination-in'
    context.drawImage(mask, 0, 0, size.width, size.height)
  })
}

function opaqueShare(mask: HTMLCanvasElement): number {
  const side = 32
  const { data } = resizeBitmap(mask, { width: side, height: side })
    .getContext('2d')!
    .getImageData(0, 0, side, side)
  let sum = 0
  for (let alpha = 3; alpha < data.length; alpha += 4) sum += data[alpha]!
  return sum / 255 / side ** 2
}

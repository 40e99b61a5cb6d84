import { drawOnCanvas, resized, sizeOf, type Bitmap } from '../bitmap'
import { fitWithin } from '../geometry'
import { findPeople } from './people'

/** The models get the picture at this size. A larger one wouldn't give a better result. */
const MODEL_INPUT = { width: 512, height: 512 }
/** If a model marks a smaller share of the picture than this, it has found nothing. */
const MIN_SHARE = 0.01

/**
 * Write the whole name here, because the build replaces exactly this text by its value. If the
 * value is empty, the code that runs the model is left out of the build.
 */
const model: string | undefined = import.meta.env.VITE_BACKGROUND_MODEL

/**
 * Removes the background. Returns the foreground as a new picture, or a text for the user if none
 * was found. People are found by the built-in model; for everything else, a build can name another
 * model.
 */
export async function cutOut(picture: Bitmap): Promise<{ bitmap: Bitmap } | { refusal: string }> {
  const look = resized(picture, fitWithin(sizeOf(picture), MODEL_INPUT))
  const people = await findPeople(look)
  if (shareOf(people) >= MIN_SHARE) return { bitmap: masked(picture, people) }
  if (!model) {
    return {
      refusal: 'No people were found. The background can only be removed around people here.',
    }
  }
  const subject = await (await import('./subject')).findSubject(look, model)
  if (shareOf(subject) >= MIN_SHARE) return { bitmap: masked(picture, subject) }
  return { refusal: 'Nothing in this picture stands out from the background.' }
}

const masked = (picture: Bitmap, mask: HTMLCanvasElement) => {
  const size = sizeOf(picture)
  return drawOnCanvas(size, (context) => {
    context.drawImage(picture, 0, 0)
    context.globalCompositeOperation = 'destination-in'
    context.drawImage(mask, 0, 0, size.width, size.height)
  })
}

function shareOf(mask: HTMLCanvasElement): number {
  const side = 32
  const { data } = resized(mask, { width: side, height: side })
    .getContext('2d')!
    .getImageData(0, 0, side, side)
  let sum = 0
  for (let alpha = 3; alpha < data.length; alpha += 4) sum += data[alpha]!
  return sum / 255 / side ** 2
}

import { painted, resized, sizeOf, type Bitmap } from '../bitmap'
import { limited } from '../geometry'
import { findPeople } from './people'

/** More shows a model no better what is in front. */
const LOOK = { width: 512, height: 512 }
/** What covers less is a mistake of the model rather than somebody. */
const LEAST_SHARE = 0.01

/** Asked for by its own name, so that a build without one also goes without what runs it. */
const model: string | undefined = import.meta.env.VITE_BACKGROUND_MODEL

/**
 * The picture with nothing but its foreground, or a word on why that can't be had. People are found
 * by what comes with the client; for everything else a build may name a model.
 */
export async function cutOut(picture: Bitmap): Promise<{ bitmap: Bitmap } | { refusal: string }> {
  const look = resized(picture, limited(sizeOf(picture), LOOK))
  const people = await findPeople(look)
  if (shareOf(people) >= LEAST_SHARE) return { bitmap: masked(picture, people) }
  if (!model) {
    return {
      refusal: 'No people were found. The background can only be removed around people here.',
    }
  }
  const subject = await (await import('./subject')).findSubject(look, model)
  if (shareOf(subject) >= LEAST_SHARE) return { bitmap: masked(picture, subject) }
  return { refusal: 'Nothing in this picture stands out from the background.' }
}

const masked = (picture: Bitmap, mask: HTMLCanvasElement) => {
  const size = sizeOf(picture)
  return painted(size, (context) => {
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

import { writeFileSync } from 'node:fs'
import { launchBrowser } from '../../../scripts/browser'
import { drawPhoto, motifNames, VIEWS } from '../../home/drawings/photos'

/*
 * Makes the small pictures of the gallery, which a page shows by the hundred:
 *   npx tsx hub/assets/photos/record.ts
 * Needed again only when the drawings change.
 */

const SIDE = 320

const browser = await launchBrowser()
const page = await browser.newPage()

for (const motif of motifNames) {
  for (let view = 0; view < VIEWS; view++) {
    const drawing = drawPhoto(motif, view, { width: SIDE, height: SIDE })
    const picture = await page.evaluate(encode, Buffer.from(drawing).toString('base64'))
    const file = new URL(`${motif}-${view}.webp`, import.meta.url)
    writeFileSync(file, Buffer.from(picture, 'base64'))
  }
}
await browser.close()

/** Runs in the page. */
async function encode(drawing: string) {
  const image = new Image()
  image.src = `data:image/svg+xml;base64,${drawing}`
  await image.decode()
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = image.width
  canvas.getContext('2d')!.drawImage(image, 0, 0)
  return canvas.toDataURL('image/webp', 0.7).split(',')[1]!
}

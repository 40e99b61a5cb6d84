import { launchBrowser } from '../../../scripts/browser'
import { drawPhoto, motifNames, VIEWS } from '../../home/drawings/photos'
import { saveAsWebp } from '../saveAsWebp'

/*
 * Makes the thumbnails of the gallery's photos:
 *   npx tsx hub/assets/photos/record.ts
 * Run it again after the drawings have changed.
 */

const SIDE = 320

const browser = await launchBrowser()
const page = await browser.newPage()

for (const motif of motifNames) {
  for (let view = 0; view < VIEWS; view++) {
    const drawing = drawPhoto(motif, view, { width: SIDE, height: SIDE })
    await saveAsWebp(page, drawing, new URL(`${motif}-${view}.webp`, import.meta.url))
  }
}
await browser.close()

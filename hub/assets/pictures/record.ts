/*
 * Draws the rooms and people, and those devices of a newly created home that have a thumbnail, and
 * saves each drawing as a WebP file next to this script. All conversions share one browser page
 * and are awaited in turn, before the browser closes.
 */
import { launchBrowser } from '../../../scripts/browser'
import { drawRoom, roomNames } from '../../home/drawings/rooms'
import { drawDevice, drawPerson, peopleNames } from '../../home/drawings/things'
import { createHome } from '../../home/home'
import { saveAsWebp } from '../saveAsWebp'

/*
 * Makes the pictures of the home's rooms, devices and users:
 *   npx tsx hub/assets/pictures/record.ts
 * Run it again after the drawings have changed.
 */

const browser = await launchBrowser()
const page = await browser.newPage()
const savePicture = (name: string, drawing: string) =>
  saveAsWebp(page, drawing, new URL(`${name}.webp`, import.meta.url))

for (const id of roomNames) await savePicture(`room-${id}`, drawRoom(id))
for (const id of peopleNames) await savePicture(`person-${id}`, drawPerson(id))
for (const { id, thumbnailUrl, statusThumbnailUrls } of createHome({}).devices) {
  if (!thumbnailUrl) continue
  const steps = statusThumbnailUrls?.length ?? 0
  for (let step = 0; step <= steps; step++) {
    // A device without status pictures has 0 steps, and `&&` keeps its level at 0 instead of
    // dividing 0 by 0. With 4 steps, five files are made, ending in 0, 25, 50, 75 and 100.
    const level = steps && step / steps
    await savePicture(`device-${id}-${Math.round(level * 100)}`, drawDevice(id, level))
  }
}
await browser.close()

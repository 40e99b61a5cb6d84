/*
 * Drives the gallery page in a browser and checks both what it shows and what reached the hub.
 * Each test enters through `openGallery` and then finds buttons, photos and dialogs by their
 * accessible names. The `hub` fixture is the other side: tests edit `hub.home` to prepare data,
 * use `hub.faults` to refuse or delay a request, and read `hub.journal` to count what was sent. A
 * fault has to be set before the action that triggers its request. Two tests change a photo's
 * record through the page and put it back as their last step.
 */
import { writeFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import type { RunningHub } from '../hub/server'
import { fingerOn } from './finger'
import { returnToTab, expect, signIn, waitUntilClickable, test } from './hub'
import { sendSoundOnly } from './sendSoundOnly'

/**
 * The match must be exact, because a name otherwise matches any part of a label: "Select" would
 * also find "Select all", and Playwright refuses to click when two elements match.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Matches the start of the label, so 'IMG_2420' finds a photo without its extension. The name goes
 * into the pattern unescaped, and a short one such as 'IMG_' can match several photos, which then
 * needs `.first()`.
 */
const photo = (page: Page, name: string) =>
  page.getByRole('button', { name: new RegExp(`^${name}`) })
/**
 * Needs the full file name with its extension, unlike `photo`.
 */
const viewer = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

/**
 * Waiting for a known photo means that the list has loaded. Data that must be in this first load
 * has to be added to `hub.home` before the call.
 */
async function openGallery(page: Page, hub: RunningHub) {
  await signIn(page, hub)
  await page.goto('/gallery')
  await expect(photo(page, 'IMG_2420')).toBeVisible()
}

/** Returns the size of the loaded picture, not of the element on the page. */
const sizeOf = (page: Page, name: string) =>
  photo(page, name)
    .locator('img')
    .evaluate(({ naturalWidth, naturalHeight }: HTMLImageElement) => [naturalWidth, naturalHeight])

test('a rotated photo is shown rotated everywhere, without a reload', async ({ page, hub }) => {
  await openGallery(page, hub)
  // A copy, so that saving the rotated picture can't change the values that the test compares with
  // and finally restores. The first photo in the hub's list has to be IMG_2420.
  const item = { ...hub.home.photos[0]!.item }
  const before = [item.width, item.height]
  await press(page, 'Select')
  await photo(page, 'IMG_2420').click()
  await press(page, 'Add to Album')
  await page.getByRole('button', { name: /^Birthdays/ }).click()
  await expect(page.getByText('1 photo added to "Birthdays"')).toBeVisible()
  await press(page, 'Cancel')

  await photo(page, 'IMG_2420').click()
  await press(page, 'Edit')
  const editor = page.getByRole('dialog', { name: 'Edit — IMG_2420.jpg' })
  await expect(editor.getByText(`${before.join(' × ')} px`)).toBeVisible()
  await press(page, 'Rotate')
  await press(page, '+90°')
  await press(page, 'Apply')
  // A quarter turn swaps the sides: 400 × 300 becomes 300 × 400. `toReversed` returns a new array,
  // so `before` keeps its order for the later checks.
  await expect(editor.getByText(`${before.toReversed().join(' × ')} px`)).toBeVisible()
  hub.faults.fail(`PUT /gallery/${item.id}/replace`, 503, { error: 'The hub is busy' })
  await press(page, 'Save')
  const question = page.getByRole('alertdialog', {
    name: 'The edited picture has not been saved yet',
  })
  await expect(question).toContainText('The hub is busy')
  await page.keyboard.press('Escape')
  await expect(question.getByRole('button', { name: 'Close' })).toBeHidden()
  // This click also proves that Escape left the question open. The check above would pass just as
  // well if the whole dialog had gone. The fault isn't cleared, so the second attempt succeeds
  // only because it was used up by the first.
  await question.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByText('Image updated')).toBeVisible()
  await expect(viewer(page, 'IMG_2420.jpg')).toContainText(before.toReversed().join('×'))
  await page.keyboard.press('Escape')
  // Polled because an image that is still loading reports 0 × 0, and the old picture may stay for
  // a moment.
  await expect.poll(() => sizeOf(page, 'IMG_2420')).toEqual(before.toReversed())

  // The album shows the same photo in a second place, which is why it was added to "Birthdays"
  // before the edit.
  await page.getByRole('tab', { name: 'Albums' }).click()
  await page.getByRole('button', { name: /^Birthdays/ }).click()
  await expect.poll(() => sizeOf(page, 'IMG_2420')).toEqual(before.toReversed())
  // Puts back the original item and drops the stored file, so that the photo has its old size
  // again for whoever uses this home next.
  Object.assign(hub.home.photos[0]!, { file: undefined, item })
})

test('a caption is saved with the photo it was written for', async ({ page, hub }) => {
  await openGallery(page, hub)
  await photo(page, 'IMG_2418').click()
  const caption = page.getByRole('textbox', { name: 'Caption' })
  await caption.fill('Hom')
  // The caret goes from 3 to 2, to 1 and back to 2, so the "o" lands inside the word: "Ho" + "o" +
  // "m". A caret thrown to the end would give "Homo". The arrows must also not leave the photo, as
  // they do outside the field.
  await caption.press('ArrowLeft')
  await caption.press('ArrowLeft')
  await caption.press('ArrowRight')
  await caption.pressSequentially('o')
  await expect(caption).toHaveValue('Hoom')
  await expect(viewer(page, 'IMG_2418.jpg')).toBeVisible()

  // The answer to the save is held back, so the next photo is already open when it arrives.
  hub.faults.delay('PUT /gallery/photo-418', 500)
  await press(page, 'Next')
  await expect(viewer(page, 'IMG_2417.jpg')).toBeVisible()
  await expect(caption).not.toHaveValue('Hoom')
  await expect.poll(() => hub.journal.of('PUT /gallery/photo-418').length).toBe(1)
  // Checked again once the hub has recorded the save, since the text of IMG_2418 could also spill
  // over to IMG_2417 at that moment.
  await expect(caption).not.toHaveValue('Hoom')
  await page.keyboard.press('ArrowLeft')
  await expect(viewer(page, 'IMG_2418.jpg')).toBeVisible()
  await expect(caption).toHaveValue('Hoom')

  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
  // Counts every PUT, not only those for this photo, so a save sent for the neighbour or repeated
  // on closing would fail here.
  expect(hub.journal.entries.filter(({ method }) => method === 'PUT')).toHaveLength(1)
  hub.home.photos.find(({ item }) => item.id === 'photo-418')!.item.caption = null
})

test('other users’ photos can only be viewed', async ({ page, hub }) => {
  await openGallery(page, hub)
  // The photo must be shared as well as belong to someone other than anna.
  const { item } = hub.home.photos.find(({ item }) => item.userId !== 'anna' && item.shared)!
  await photo(page, item.originalFileName).click()
  // Waits for the picture first. A count of zero is also true of a dialog that hasn't been drawn
  // yet, so the loop below would otherwise prove nothing.
  await expect(viewer(page, item.originalFileName).getByRole('img').first()).toBeVisible()
  for (const name of ['Edit', 'Share', 'Shared', '+ Album', 'Delete']) {
    await expect(page.getByRole('dialog').getByRole('button', { name, exact: true })).toHaveCount(0)
  }
})

test('a film whose picture the browser can’t decode isn’t just a black screen', async ({
  page,
  hub,
}) => {
  await openGallery(page, hub)
  // Has to be in place before the click, because opening the film requests its file.
  await page.route('**/gallery/hedgehog/file', sendSoundOnly)
  await photo(page, 'Hedgehog').click()
  await expect(page.getByText('Preview not available')).toBeVisible()
})

test('photos are uploaded, put into a new album, and deleted', async ({ page, hub }) => {
  await openGallery(page, hub)
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>'
  // Not awaited here: the chooser opens only after the click below, so awaiting it now would wait
  // in vain, and listening after the click could miss it.
  const chooser = page.waitForEvent('filechooser')
  await press(page, 'Upload')
  const file = { mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) }
  await (
    await chooser
  ).setFiles([
    { name: 'sky.svg', ...file },
    { name: 'sea.svg', ...file },
  ])
  await expect(page.getByRole('region', { name: /^Uploading 2 files/ })).toContainText('✓ sea.svg')
  await expect(photo(page, 'sky.svg')).toBeVisible()

  await press(page, 'New Album')
  const form = page.getByRole('dialog', { name: 'New Album' })
  await form.getByLabel('Name').fill('Drawings')
  // Only the first attempt is refused. The form must stay open and keep its name, because "Create"
  // is pressed again below without filling anything in.
  hub.faults.fail('POST /gallery/albums', 503, { error: 'The hub is busy' })
  await form.getByRole('button', { name: 'Create' }).click()
  await page
    .getByRole('alertdialog', { name: 'The hub is busy' })
    .getByRole('button', { name: 'OK' })
    .click()
  await form.getByRole('button', { name: 'Create' }).click()
  await expect(form).toBeHidden()

  await press(page, 'Select')
  await photo(page, 'sky.svg').click()
  await photo(page, 'sea.svg').click()
  await press(page, 'Add to Album')
  await page.getByRole('button', { name: 'Drawings (0)' }).click()
  await page.getByRole('tab', { name: 'Albums' }).click()
  await page.getByRole('button', { name: /^Drawings/ }).click()
  for (const name of ['sky.svg', 'sea.svg']) {
    await photo(page, name).click()
    await press(page, 'Delete')
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
    // The viewer must be gone before the next photo is clicked, or it would cover it. The role
    // "dialog" doesn't include the "alertdialog" that asks for confirmation.
    await expect(page.getByRole('dialog')).toBeHidden()
  }
  await expect(page.getByText('This album is empty')).toBeVisible()
  // With no viewer open, the same label now belongs to the album itself.
  await press(page, 'Delete')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByRole('tab', { name: 'Albums' })).toBeVisible()
  await expect(page.getByText('Drawings')).toHaveCount(0)
})

test('an iPhone’s photos and films are uploaded, although Chromium doesn’t know their type', async ({
  page,
  hub,
}, info) => {
  await openGallery(page, hub)
  // Real files are needed, because a file passed as a buffer carries a type given by the test,
  // while for a path the browser has to find the type itself.
  const paths = ['IMG_1.HEIC', 'IMG_2.MOV', 'notes.txt'].map((name) => info.outputPath(name))
  for (const path of paths) writeFileSync(path, 'any content')
  const chooser = page.waitForEvent('filechooser')
  await press(page, 'Upload')
  await (await chooser).setFiles(paths)
  // Three files were chosen but two are counted: notes.txt is left out.
  const panel = page.getByRole('region', { name: /^Uploading 2 files/ })
  await expect(panel).toContainText('✓ IMG_1.HEIC')
  await expect(panel).toContainText('✓ IMG_2.MOV')
})

test('photos that others add don’t move those on the screen', async ({ page, hub }) => {
  await openGallery(page, hub)
  const main = page.getByRole('main')
  await main.evaluate((element) => element.scrollTo(0, 1500))
  const [lower, upper] = [hub.home.photos[70]!, hub.home.photos[0]!]
  const seen = photo(page, lower.item.originalFileName)
  await seen.scrollIntoViewIfNeeded()
  const before = await seen.boundingBox()
  // The new photos are copies of the first one with their own ids, placed in front of the list, so
  // they push down everything below them.
  for (let at = 0; at < 40; at++) {
    hub.home.photos.unshift({ ...upper, item: { ...upper.item, id: `new-${at}`, shared: true } })
  }
  const height = await main.evaluate((element) => element.scrollHeight)
  await returnToTab(page)
  // The page must have grown before the position is compared. Otherwise the photo would be found
  // in its old place simply because nothing had been added yet.
  await expect.poll(() => main.evaluate((element) => element.scrollHeight)).toBeGreaterThan(height)
  // With 0 digits, a difference of less than half a pixel is accepted.
  await expect.poll(async () => (await seen.boundingBox())?.y).toBeCloseTo(before!.y, 0)
})

test('an album of 700 photos can be scrolled to its end', async ({ page, hub }) => {
  const [first] = hub.home.photos
  const itemIds = Array.from({ length: 700 }, (_, at) => `party-${at}`)
  // Added before the gallery opens, with ids and file names from party-0 to party-699.
  for (const id of itemIds) {
    hub.home.photos.push({ ...first!, item: { ...first!.item, id, originalFileName: `${id}.jpg` } })
  }
  await openGallery(page, hub)
  // Runs inside the page, where the access token and the hub's relative address are available. The
  // function can't see the test's variables, so the ids are passed as an argument.
  await page.evaluate(async (itemIds) => {
    const post = async (path: string, body: object) => {
      const headers = {
        'Content-Type': 'application/json',
        Authorization: `Bearer ${localStorage.getItem('accessToken')}`,
      }
      const options = { method: 'POST', headers, body: JSON.stringify(body) }
      return (await fetch(`/api/gallery/albums${path}`, options)).json()
    }
    const { id } = await post('', { name: 'Parties' })
    await post(`/${id}/items`, { itemIds })
  }, itemIds)
  await page.getByRole('tab', { name: 'Albums' }).click()
  const album = page.getByRole('button', { name: /^Parties/ })
  await album.click()
  await expect(page.getByText('700 items')).toBeVisible()
  await press(page, 'Select')
  await photo(page, 'party-0').click()
  // Nothing has been scrolled yet, and still all 700 must be selected, not just the photos near
  // the top.
  await press(page, 'Select all')
  await expect(page.getByText('700 selected')).toBeVisible()
  await press(page, 'Cancel')
  await press(page, 'Back')

  await album.click()
  await expect(photo(page, 'party-0')).toBeVisible()
  // Set only after the album's first photos are visible, so that the refused request is the one
  // caused by scrolling.
  hub.faults.fail('GET /gallery', 503, { error: 'The hub is busy' })
  // Reads the height on each call, so the second call reaches further if the list has grown since
  // the first.
  const toEnd = () => page.locator('main').evaluate((main) => main.scrollTo(0, main.scrollHeight))
  await toEnd()
  await expect(page.getByRole('alert')).toHaveText('The hub is busy')
  await photo(page, 'party-499').click()
  // Stepping from 499 to 500 must work although loading more photos has just failed.
  await press(page, 'Next')
  await expect(viewer(page, 'party-500.jpg')).toBeVisible()
  await press(page, 'Close')
  await toEnd()
  await expect(photo(page, 'party-699')).toBeVisible()
})

test('if one photo can’t be removed from an album, only that one stays selected', async ({
  page,
  hub,
}) => {
  await openGallery(page, hub)
  await page.getByRole('tab', { name: 'Albums' }).click()
  await page.getByRole('button', { name: /^Birthdays/ }).click()
  await press(page, 'Select')
  await photo(page, 'IMG_').first().click()
  await press(page, 'Select all')
  // The cake photo of anna has to be one of those in "Birthdays", since only its removal is
  // refused.
  const { item } = hub.home.photos.find(
    ({ item, drawing }) => item.userId === 'anna' && drawing?.motif === 'cake',
  )!
  const call = `DELETE /gallery/albums/birthdays/items/${item.id}`
  hub.faults.fail(call, 500, { error: 'This one is in use' })
  await press(page, 'Remove from Album')
  await page
    .getByRole('alertdialog', { name: 'This one is in use' })
    .getByRole('button', { name: 'OK' })
    .click()
  await expect(page.getByText('1 selected')).toBeVisible()
  // Pressed again without selecting anything: the refused photo must still be selected, and "1
  // item" below shows that the others were already removed.
  await press(page, 'Remove from Album')
  await expect(page.getByText('1 item removed from album')).toBeVisible()
  await expect(page.getByText('This album is empty')).toBeVisible()
  await expect(page.getByText(/ selected$/)).toBeHidden()
})

test('Back skips the upload of the large photo in question, and of no other', async ({
  page,
  hub,
}) => {
  await openGallery(page, hub)
  const chooser = page.waitForEvent('filechooser')
  await press(page, 'Upload')
  // Both files are tiny in bytes, so only the dimensions can make one large: 4000 × 4000 is 16
  // million pixels, 40 × 40 only 1600.
  const drawing = (side: number) => ({
    mimeType: 'image/svg+xml',
    buffer: Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}"/>`,
    ),
  })
  await (
    await chooser
  ).setFiles([
    { name: 'wrong.svg', ...drawing(4000) },
    { name: 'right.svg', ...drawing(40) },
  ])
  const question = page.getByRole('alertdialog', { name: /^"wrong.svg" is large/ })
  await expect(question).toBeVisible()
  await page.goBack()
  await expect(question).toBeHidden()
  // Seeing the small photo first proves that the upload went on, so the absence of the large one
  // means it was skipped and isn't merely late.
  await expect(photo(page, 'right.svg')).toBeVisible()
  await expect(photo(page, 'wrong.svg')).toHaveCount(0)
  await expect(page).toHaveURL(/\/gallery$/)
})

test('the question about large photos is asked once for all, and a failed upload can be repeated', async ({
  page,
  hub,
}) => {
  await openGallery(page, hub)
  const chooser = page.waitForEvent('filechooser')
  await press(page, 'Upload')
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="3000"/>'
  const file = { mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) }
  await (
    await chooser
  ).setFiles(['sky', 'sea', 'shore'].map((name) => ({ name: `${name}.svg`, ...file })))
  hub.faults.fail('POST /gallery/upload', 507, { error: 'The disk is full' })
  await press(page, 'Upload all as they are')
  const panel = page.getByRole('region', { name: 'Failed to upload photos' })
  await expect(panel).toContainText('✗ sea.svg')
  await expect(panel.getByRole('alert')).toHaveText('The disk is full')
  await panel.getByRole('button', { name: 'Try again' }).click()
  await expect(photo(page, 'shore.svg')).toBeVisible()
  // One refused request and one repeated, for three files: each attempt carries all of them
  // together.
  expect(hub.journal.of('POST /gallery/upload')).toHaveLength(2)
})

test.describe('on a touch screen', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true })

  test('a swipe shows the next photo, and two fingers enlarge it', async ({ page, hub }) => {
    await openGallery(page, hub)
    await photo(page, 'IMG_2420').click()
    await waitUntilClickable(viewer(page, 'IMG_2420.jpg'))
    const finger = await fingerOn(page)
    // Each number is the horizontal position of one finger, so `from` and `to` need equally many.
    // All fingers stay at a height of 400.
    const slide = async (from: number[], to: number[]) => {
      const at = (across: number[]) => across.map((x) => ({ x, y: 400 }))
      await finger.press(...at(from))
      await finger.move(...at(to))
      await finger.lift()
    }
    const picture = viewer(page, 'IMG_2420.jpg').locator('[aria-hidden=false]')
    const width = async () => (await picture.boundingBox())!.width
    // The fingers move from 50 to 150 pixels apart, which enlarges about three times: 390 becomes
    // about 1170, well over the 780 required.
    await slide([170, 220], [120, 270])
    await expect.poll(width).toBeGreaterThan(390 * 2)
    // Swiping an enlarged picture moves it instead of showing the next one.
    await slide([300], [100])
    // From 250 to 50 pixels apart is a fifth, which would give about 234. The picture must stop at
    // the screen's width of 390 instead.
    await slide([70, 320], [170, 220])
    await expect.poll(width).toBe(390)
    await slide([300], [100])
    await expect(viewer(page, 'IMG_2419.jpg')).toBeVisible()

    // "Previous" beside a film doesn't cover the film's own "Play".
    await press(page, 'Close')
    await photo(page, 'Hedgehog').click()
    const film = page.getByRole('dialog').locator('video')
    const height = async () => (await film.boundingBox())!.height
    // The height is used to aim the click below, so it must not be read before the film has taken
    // its real size.
    await expect.poll(height).toBeGreaterThan(200)
    // A trial click checks that the point can be clicked and isn't covered, but doesn't click.
    await film.click({ trial: true, position: { x: 25, y: (await height()) - 45 } })
  })
})

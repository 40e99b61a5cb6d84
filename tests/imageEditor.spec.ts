/*
 * Checks the image editor, both inside the app and on a bare page. Tests made with `base` use a
 * hub and the real pages around the editor, while those made with `test` get a page that contains
 * nothing but the editor. In the latter, `edit` opens a picture with four known quarters, the test
 * works with the tools, and `done` then delivers the result. Its `colors` are four rows of four
 * samples: r, g, b, w and k for red, green, blue, white and black, and a dot for transparent.
 */
import type { Page } from '@playwright/test'
import type { Editor } from './editorPage'
import { fingerOn, middleOf } from './finger'
import { expect, signIn, test as base } from './hub'
import { openModule } from './openModule'

declare const editor: Editor

/** Opens the editor without a page around it. */
const test = base.extend({
  // Replaces the `page` fixture, so tests get the editor already loaded. The module sets the
  // global `editor`, and using it earlier would throw.
  page: async ({ page }, use) => {
    await openModule(page, 'editorPage.ts')
    await page.waitForFunction(() => 'editor' in window)
    await use(page)
  },
})
test.use({ viewport: { width: 1280, height: 800 }, hasTouch: true })

type Options = Parameters<Editor['edit']>[2]

/**
 * Opens a picture whose quarters are red, green, blue and transparent. `done` resolves with the
 * edited picture, or with null after cancelling.
 */
async function edit(page: Page, width: number, height: number, options: Options = {}) {
  // Don't await this: the promise settles only when the editor closes, which the test has yet to
  // bring about.
  const done = page.evaluate(([width, height, options]) => editor.edit(width, height, options), [
    width,
    height,
    options,
  ] as const)
  await expect(page.getByText(`${width} × ${height} px`)).toBeVisible()
  // The promise is wrapped in an object because an async function that returned it directly would
  // wait for it, and the test would hang before its first click.
  return { done }
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/**
 * An SVG gives a picture of any size from a few bytes. Its width and height set the size in
 * pixels, and the rectangle fills it with one colour.
 */
const drawing = (color: string, side: number) => ({
  name: 'sticker.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}"><rect width="100%" height="100%" fill="${color}"/></svg>`,
  ),
})

async function choose(page: Page, button: string, file: ReturnType<typeof drawing>) {
  // Start waiting before the press, or the event could fire before anyone listens for it.
  const chooser = page.waitForEvent('filechooser')
  await press(page, button)
  await (await chooser).setFiles(file)
}

base('a page opens the editor above itself and saves the edited picture', async ({ page, hub }) => {
  const user = hub.home.users.find(({ role }) => role === 'resident')!
  await signIn(page, hub)
  await page.goto(`/users/${user.id}`)
  await choose(page, 'Upload Photo', drawing('red', 2000))
  const dialog = page.getByRole('dialog', { name: 'Edit User Avatar' })
  await expect(dialog.getByText('2000 × 2000 px')).toBeVisible()
  await press(page, 'Save')
  await expect(dialog).toBeHidden()
  await expect(page.getByText('Profile picture updated successfully')).toBeVisible()
  // Decodes the picture that the hub now serves. The text in the dialog gave the size before
  // saving, 2000 pixels, so it can't show that the picture was reduced.
  const size = await page.evaluate(async (address) => {
    const picture = await createImageBitmap(await (await fetch(address)).blob())
    return [picture.width, picture.height]
  }, `/api/users/${user.id}/image`)
  expect(size).toEqual([512, 512])
})

base('Back asks before it discards changes to a picture', async ({ page, hub }) => {
  await signIn(page, hub)
  await page.goto('/gallery')
  await page.getByRole('button', { name: /^IMG_2420/ }).click()
  const editor = page.getByRole('dialog', { name: 'Edit — IMG_2420.jpg' })
  const question = page.getByRole('alertdialog', { name: 'Discard unsaved changes?' })
  const open = async () => {
    await press(page, 'Edit')
    // The size appears once the picture has loaded, so the tools can be used from then on.
    await expect(editor.getByText(/\d px/)).toBeVisible()
  }
  await open()
  await page.goBack()
  await expect(editor).toBeHidden()

  await open()
  // The rotation is only shown, not applied, but it already counts as a change. After Cancel the
  // tool is still open, so Apply works, and the next Back has to ask again.
  await press(page, 'Rotate')
  await press(page, '+90°')
  await page.goBack()
  await expect(question).toBeVisible()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await press(page, 'Apply')
  await page.goBack()
  await question.getByRole('button', { name: 'Discard' }).click()
  await expect(editor).toBeHidden()
  // Discarding closes just the editor. The picture's own dialog, from which it was opened, stays.
  await expect(page.getByRole('dialog', { name: 'IMG_2420.jpg', exact: true })).toBeVisible()
  expect(hub.journal.entries.filter(({ method }) => method === 'PUT')).toEqual([])
})

test('a photo of twelve megapixels is reduced to the size of an avatar', async ({ page }) => {
  const maxOutputSize = { width: 512, height: 512 }
  const { done } = await edit(page, 4000, 3000, { aspectRatio: 1, maxOutputSize })

  await press(page, 'Rotate')
  await press(page, '+90°')
  await press(page, 'Apply')
  await expect(page.getByText('3000 × 4000 px')).toBeVisible()

  await press(page, 'Crop')
  await press(page, 'Apply Crop')
  // The crop frame starts at 80 percent of the largest area with the requested ratio. For a square
  // in 3000 × 4000 pixels, that is 0.8 × 3000 = 2400.
  await expect(page.getByText('2400 × 2400 px')).toBeVisible()

  await choose(page, 'Import Image', drawing('black', 5000))
  await expect(page.getByText('2 layers')).toBeVisible()
  const picture = page.getByRole('application')
  const { height } = (await picture.boundingBox())!
  // The layer starts in the middle. Moving it down by 45 percent of the height puts it at the
  // lower edge.
  await (await fingerOn(page)).swipe(await middleOf(picture), 0, height * 0.45)

  await press(page, 'Save')
  // A quarter turn to the right moves blue to the top left, red to the top right and green to the
  // bottom right. The transparent quarter becomes white, because JPEG has no transparency. The
  // black layer covers the middle of the last row, hence “wkkg”.
  expect(await done).toEqual({
    width: 512,
    height: 512,
    format: 'jpeg',
    type: 'image/jpeg',
    colors: 'bbrr bbrr wwgg wkkg',
  })
})

test('on phones and tablets, the slider and buttons stay in place while the picture is rotated', async ({
  page,
}) => {
  const { done } = await edit(page, 300, 400)
  await press(page, 'Rotate')
  const degrees = page.getByLabel('Degrees')
  const slider = page.getByRole('slider', { name: 'Angle' })
  const { swipe } = await fingerOn(page)
  for (const width of [320, 768]) {
    await page.setViewportSize({ width, height: 800 })
    // The position is measured once and tapped twice. The second tap reaches 180 degrees only if
    // the button hasn't moved after the first.
    const { x, y } = await middleOf(page.getByRole('button', { name: '+90°' }))
    await page.touchscreen.tap(x, y)
    await expect(degrees).toHaveValue('90')
    await page.touchscreen.tap(x, y)
    await expect(degrees).toHaveValue('180')
    await press(page, 'Reset')

    // The slider's box is compared before and after the swipe, so even a shift of the layout by
    // one pixel would fail.
    const bar = (await slider.boundingBox())!
    await swipe(await middleOf(slider), bar.width / 4, 0)
    await expect(degrees).not.toHaveValue('0')
    expect(await slider.boundingBox()).toEqual(bar)
    await press(page, 'Reset')
  }
  await press(page, 'Save')
  expect(await done).toMatchObject({ width: 300, height: 400 })
})

test('saving includes what the open tool shows, even if it wasn’t applied', async ({ page }) => {
  const rotated = await edit(page, 400, 300, { outputFormat: 'png' })
  await press(page, 'Flip H')
  await press(page, 'Rotate')
  await press(page, '-90°')
  await press(page, 'Save')
  // The flip puts green on the left and red on the right, and the turn to the left then brings red
  // to the top left and green to the bottom left. PNG keeps the fourth quarter transparent.
  expect(await rotated.done).toEqual({
    width: 300,
    height: 400,
    format: 'png',
    type: 'image/png',
    colors: 'rrbb rrbb gg.. gg..',
  })

  const resized = await edit(page, 400, 300)
  await press(page, 'Resize')
  await page.getByRole('textbox', { name: 'Width' }).fill('200')
  await press(page, 'Save')
  // The ratio is locked at first, so a width of 200 makes the height 200 × 300 / 400 = 150.
  expect(await resized.done).toMatchObject({ width: 200, height: 150 })

  const cropped = await edit(page, 400, 300)
  await press(page, 'Crop')
  await page.getByRole('application').press('ArrowLeft')
  await press(page, 'Save')
  // The arrow key moves the crop frame without changing its size, which is 80 percent of 400 ×
  // 300.
  expect(await cropped.done).toMatchObject({ width: 320, height: 240 })
})

test('a layer is saved in the place where the open tool shows it', async ({ page }) => {
  // An entry consists of the tool, a step that changes something without applying it, and the
  // expected colours. The black square lies in the centre, so the four middle samples stay black,
  // even when the rotation moves the quarters around them.
  const tools: [string, () => Promise<void>, string][] = [
    ['Crop', () => page.getByRole('application').press('ArrowLeft'), 'rrgg rkkg bkkw bbww'],
    [
      'Resize',
      () => page.getByRole('textbox', { name: 'Width' }).fill('200'),
      'rrgg rkkg bkkw bbww',
    ],
    ['Rotate', () => press(page, '+90°'), 'bbrr bkkr wkkg wwgg'],
  ]
  for (const [tool, use, colors] of tools) {
    const { done } = await edit(page, 400, 300)
    await choose(page, 'Import Image', drawing('black', 200))
    await expect(page.getByText('2 layers')).toBeVisible()
    await press(page, tool)
    await use()
    await press(page, 'Save')
    expect(await done).toMatchObject({ colors })
  }
})

test('a tool that is left without “Apply”, or with an empty field, changes nothing', async ({
  page,
}) => {
  const { done } = await edit(page, 400, 300)
  await press(page, 'Rotate')
  await press(page, '-90°')
  await press(page, 'Resize')
  await page.getByRole('textbox', { name: 'Width' }).fill('')
  await press(page, 'Crop')
  await expect(page.getByText('2 layers')).toBeVisible()
  await press(page, 'Save')
  // The quarters are where they were, so the rotation was dropped when the next tool opened. The
  // crop tool is open but its frame was not touched, so saving doesn't crop either.
  expect(await done).toMatchObject({ width: 400, height: 300, colors: 'rrgg rrgg bbww bbww' })

  const emptied = await edit(page, 400, 300)
  await press(page, 'Resize')
  await page.getByRole('textbox', { name: 'Width' }).fill('')
  await press(page, 'Save')
  expect(await emptied.done).toMatchObject({ width: 400, height: 300 })
})

test('a picture can be cropped, resized and saved with only the keyboard', async ({ page }) => {
  const { done } = await edit(page, 400, 300)
  const { keyboard } = page
  await page.getByRole('button', { name: 'Crop' }).focus()
  await keyboard.press('Enter')
  await page.getByRole('application').focus()
  // Shrink the crop frame and move it up and left, until it contains only the red quarter.
  for (let step = 0; step < 30; step++) await keyboard.press('Shift+ArrowLeft')
  for (let step = 0; step < 30; step++) await keyboard.press('Shift+ArrowUp')
  for (let step = 0; step < 8; step++) await keyboard.press('ArrowLeft')
  for (let step = 0; step < 8; step++) await keyboard.press('ArrowUp')
  await page.getByRole('button', { name: 'Apply Crop' }).focus()
  await keyboard.press('Enter')

  await page.getByRole('button', { name: 'Resize' }).focus()
  await keyboard.press('Enter')
  const width = page.getByRole('textbox', { name: 'Width' })
  const height = page.getByRole('textbox', { name: 'Height' })
  // The size of the cropped area depends on the key presses above, so the expected height is
  // calculated from the values that the fields show.
  const ratio = Number(await height.inputValue()) / Number(await width.inputValue())
  await width.fill('800')
  await expect(height).toHaveValue(String(Math.round(800 * ratio)))
  await press(page, 'Aspect ratio locked')
  await height.fill('')
  await width.fill('200')
  await keyboard.press('Enter')
  await expect(page.getByText('200 × 1 px')).toBeVisible()

  await page.getByRole('button', { name: 'Save' }).focus()
  await keyboard.press('Enter')
  expect(await done).toMatchObject({ width: 200, height: 1, colors: 'rrrr rrrr rrrr rrrr' })
})

test('the background can be removed, and a reset restores the original picture', async ({
  page,
}) => {
  // Replaces the real segmentation model, which takes minutes without a graphics card.
  const finder = `window.SelfieSegmentation = class {
    setOptions() {}
    async initialize() {}
    reset() {}
    onResults(listener) { this.listener = listener }
    async send({ image: { width, height } }) {
      const mask = Object.assign(document.createElement('canvas'), { width, height })
      mask.getContext('2d').fillRect(0, 0, width, height / 4)
      this.listener({ segmentationMask: mask })
    }
  }`
  const files = '/models/people/selfie_segmentation'
  // A server may answer an unknown address with its HTML start page. Any other content type shows
  // that the model's file is really there, although the test replaces the script that would use
  // it.
  expect((await page.request.get(`${files}.tflite`)).headers()['content-type']).not.toMatch(/html/)
  await page.route(`${files}.js`, (route) => route.fulfill({ body: finder }))

  const { done } = await edit(page, 400, 300)
  await choose(page, 'Import Image', drawing('black', 50))
  await press(page, 'Remove Background')
  // The format changes from JPEG to PNG because the removed parts have to be transparent. The
  // imported layer must survive this step, but not the reset.
  await expect(page.getByText('PNG', { exact: true })).toBeVisible()
  await expect(page.getByText('2 layers')).toBeVisible()
  await press(page, 'Reset to original')
  await expect(page.getByText('JPEG', { exact: true })).toBeVisible()
  await expect(page.getByText('2 layers')).toBeHidden()

  await press(page, 'Remove Background')
  await expect(page.getByText('PNG', { exact: true })).toBeVisible()
  await press(page, 'Save')
  // The replaced model marks the top quarter of the height as a person. That is the first of the
  // four rows, and the other three become transparent.
  expect(await done).toMatchObject({ format: 'png', colors: 'rrgg .... .... ....' })
})

test('an unreadable file shows an error, and Escape closes the editor', async ({ page }) => {
  const { done } = await edit(page, 400, 300)
  // The name and type still say SVG, so the file is accepted by the chooser and fails only when it
  // is decoded.
  await choose(page, 'Import Image', { ...drawing('red', 1), buffer: Buffer.from('?') })
  await expect(page.getByText('This file could not be read as a picture')).toBeVisible()
  await page.keyboard.press('Escape')
  expect(await done).toBeNull()

  const broken = page.evaluate(() => editor.open('/config.json', { title: 'Edit Floor Plan' }))
  await expect(page.getByRole('dialog', { name: 'Edit Floor Plan' })).toBeVisible()
  await expect(page.getByText('The picture could not be loaded')).toBeVisible()
  // Without a picture, there is nothing to save: the press must leave the dialog open, so that
  // Cancel can still be used and the result is null.
  await press(page, 'Save')
  await press(page, 'Cancel')
  expect(await broken).toBeNull()
  await expect(page.getByRole('dialog')).toBeHidden()
})

test('if the device can’t draw the new size, the picture stays as it was', async ({ page }) => {
  const { done } = await edit(page, 400, 300)
  // Simulates phones, where a canvas of more than 16 megapixels stays empty without an error.
  await page.evaluate(() => {
    const context = CanvasRenderingContext2D.prototype
    for (const name of ['fillRect', 'drawImage'] as const) {
      const draw = context[name] as (...args: unknown[]) => void
      context[name] = function (this: CanvasRenderingContext2D, ...args: unknown[]) {
        // With the ratio locked, a width of 5000 gives 5000 × 3750, or 18.75 million pixels. That
        // exceeds the limit of 4096 × 4096, about 16.8 million, so nothing is drawn. The 400 × 300
        // picture stays far below it.
        if (this.canvas.width * this.canvas.height <= 4096 * 4096) draw.apply(this, args)
      }
    }
  })
  await press(page, 'Resize')
  await page.getByRole('textbox', { name: 'Width' }).fill('5000')
  await press(page, 'Apply Resize')
  await expect(page.getByText('The picture would become too large for this device')).toBeVisible()
  await expect(page.getByText('400 × 300 px')).toBeVisible()
  // The form still holds the width of 5000, and Save would include what the open tool shows.
  // Cancel it first, so that the unchanged picture is saved.
  await page.getByRole('form', { name: 'Resize' }).getByRole('button', { name: 'Cancel' }).click()
  await press(page, 'Save')
  expect(await done).toMatchObject({ width: 400, height: 300, colors: 'rrgg rrgg bbww bbww' })
})

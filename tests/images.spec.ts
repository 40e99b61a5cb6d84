/*
 * Plays one visit to the gallery settings, from upload to deletion. Two files are chosen, one of
 * them unreadable, and assigned to a user as an avatar, which leads through an image editor. A
 * planned fault refuses the first upload, and the second succeeds from the same open dialog. The
 * last steps delete the new picture, so each part depends on the state left by the one before.
 */
import { expect, signIn, test } from './hub'

test('an uploaded picture is assigned to a user, and an avatar opens in the editor first', async ({
  page,
  hub,
}) => {
  await signIn(page, hub)
  await page.goto('/settings/gallery')
  const card = (name: string) => page.getByRole('listitem').filter({ hasText: name })
  await expect(card('Pancakes for Sunday').getByRole('button')).toHaveCount(1)

  // Waiting has to start before the click, or the event could pass unheard. Awaiting it here would
  // block, as only the click opens the chooser.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Upload Images' }).click()
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600"/>'
  await (
    await chooser
  ).setFiles([
    { name: 'broken.png', mimeType: 'image/png', buffer: Buffer.from('no picture') },
    { name: 'face.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) },
  ])

  const dialog = page.getByRole('dialog', { name: 'Upload Images' })
  const choose = async (field: string, option: string) => {
    await dialog.getByRole('combobox', { name: field }).click()
    await page.getByRole('option', { name: option }).click()
  }
  const upload = dialog.getByRole('button', { name: 'Upload', exact: true })
  await choose('Select Room', 'Kitchen')
  await choose('Entity Type', 'User')
  await expect(dialog.getByRole('combobox', { name: 'Image Type' })).toHaveText('Avatar')
  await expect(upload).toBeDisabled()
  await choose('Select User', 'Jonas Weber')

  // Cancelling the editor doesn't call off the upload, so this error still arrives.
  hub.faults.fail('POST /users/jonas/image', 507, { error: 'The disk is full' })
  const editor = page.getByRole('dialog', { name: 'Edit — face.svg' })
  await upload.click()
  await editor.getByRole('button', { name: 'Cancel' }).click()
  await expect(dialog.getByRole('status')).toContainText('Error: The disk is full')
  await upload.click()
  await expect(editor.getByText('800 × 600 px')).toBeVisible()
  await editor.getByRole('button', { name: 'Save' }).click()
  const outcome = 'Not a readable picture: broken.png. The others were uploaded'
  await expect(page.getByText(outcome)).toBeVisible()
  // The 800 × 600 drawing is scaled by 0.64 to 512×384, which keeps its ratio of 4:3.
  await expect(card('Jonas Weber')).toContainText('512×384')

  await card('Jonas Weber').getByRole('button', { name: 'Delete image' }).click()
  await page
    .getByRole('alertdialog', { name: 'Delete avatar image for Jonas Weber?' })
    .getByRole('button', { name: 'Delete' })
    .click()
  await expect(card('Jonas Weber')).toHaveCount(0)
})

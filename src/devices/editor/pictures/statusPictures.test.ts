// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { normalizeDevice } from '@/devices/model/normalizers'
import { useImageEditor } from '@/media/editor/useImageEditor'
import { question } from '@/ui/confirmDialog'
import { hub, runHub, signIn } from '../../../../tests/storeHub'
import { pictureStates } from './pictureStates'
import { useStatusPictures } from './useStatusPictures'

// Node can't decode pictures, so treat all of them as readable.
vi.mock('@/media/editor/pickedPictures', async (original) => ({
  ...(await original<object>()),
  pictureFileError: async () => null,
}))

runHub()

const path = '/devices/awning/status-thumbnail'
/**
 * The name is also the content, so `stored` can tell the pictures apart by their text.
 */
const file = (name: string) => new File([name], `${name}.png`, { type: 'image/png' })

/** Returns the content of the pictures that the hub stores now. */
const stored = () =>
  Promise.all(
    hub.home.devices
      .find(({ id }) => id === 'awning')!
      .statusThumbnailUrls!.map(async (url) => url && (await fetch(hub.url + url)).text()),
  )

test('status pictures are replaced and deleted one at a time, and a failure loses none', async () => {
  await signIn()
  const device = hub.home.devices.find(({ id }) => id === 'awning')!
  device.statusThumbnailUrls = []
  const pictures = effectScope().run(() => useStatusPictures(normalizeDevice(device)))!
  // Takes the URL from the current list, so a slot has to be made anew after each change.
  const slot = (index: number) => ({ url: pictures.urls.value[index]!, index })
  // The work is passed in already running, because it waits for the image editor. Closing the
  // editor without saving sends the file unchanged.
  const editing = async (work: Promise<unknown>) => {
    await expect.poll(() => useImageEditor().isOpen.value).toBe(true)
    useImageEditor().close()
    await work
  }

  for (const name of ['low', 'middle', 'high']) await editing(pictures.upload(file(name)))
  expect(await stored()).toEqual(['low', 'middle', 'high'])

  // A fault applies to one request: further down, the same deletion succeeds.
  hub.faults.fail(`DELETE ${path}/0`, 403, { error: 'Not now' })
  await pictures.remove(slot(0))
  expect(pictures.status.text).toBe('Status thumbnail delete failed: Not now')
  expect(pictures.urls.value).toHaveLength(3)

  // This answer has no error text, so the message falls back to the status code.
  hub.faults.fail(`DELETE ${path}/0`, 500, {})
  await pictures.remove(slot(0))
  expect(pictures.status.text).toBe('Status thumbnail delete failed: Delete failed (500)')

  // The old picture is deleted before the new one is sent. If the deletion is refused, nothing is
  // uploaded and the list stays as it was.
  hub.faults.fail(`DELETE ${path}/1`, 403, { error: 'Not now' })
  await editing(pictures.replace(slot(1), file('new')))
  expect(pictures.status.text).toBe('Status thumbnail replace failed: Not now')
  expect(await stored()).toEqual(['low', 'middle', 'high'])

  // Here the deletion succeeds and the upload is refused, so the replacer uploads "middle" again.
  // It returns to the place that its deletion emptied, which keeps the order.
  hub.faults.fail(`POST ${path}`, 507, { error: 'The disk is full' })
  await editing(pictures.replace(slot(1), file('new')))
  expect(pictures.status.text).toBe('Status thumbnail replace failed: The disk is full')
  expect(await stored()).toEqual(['low', 'middle', 'high'])

  // A deleted picture leaves an empty place while another one follows it, so "high" keeps index 2.
  await pictures.remove(slot(0))
  await pictures.remove(slot(1))
  expect(await stored()).toEqual(['', '', 'high'])

  // The hub refuses the edited picture. The old one is uploaded again and gets another place in the
  // list.
  hub.faults.fail(`POST ${path}`, 507, { error: 'The disk is full' })
  // Not awaited yet, because the replacement first waits for the editor and then for the answer to
  // the question about the failure.
  const replacing = pictures.replace(slot(2), file('new'))
  await expect.poll(() => useImageEditor().isOpen.value).toBe(true)
  useImageEditor().save({ blob: file('edited'), width: 1, height: 1, format: 'png' })
  await expect.poll(() => question.value?.message).toBe('The disk is full')
  expect(await stored()).toEqual(['high'])
  // Agreeing runs the same replacer again. It now holds the URL of the picture it uploaded again,
  // so it deletes "high" at its new index 0 before it adds the edited one.
  question.value!.answer(true)
  await replacing
  expect([await stored(), pictures.status.text]).toEqual([['edited'], ''])
})

test('the chosen picture is deleted even if the list has changed since it was loaded', async () => {
  await signIn()
  const device = hub.home.devices.find(({ id }) => id === 'awning')!
  device.statusThumbnailUrls = ['low', 'middle', 'high']
  const pictures = effectScope().run(() => useStatusPictures(normalizeDevice(device)))!

  // Changes the hub's list behind the composable, which still holds the three old URLs. "middle"
  // moves from index 1 to 0, and deleting index 1 would hit "high".
  device.statusThumbnailUrls = ['middle', 'high']
  await pictures.remove({ url: 'middle', index: 1 })
  expect(pictures.urls.value).toEqual(['', 'high'])

  // "low" is no longer in the list, so no deletion is sent and only the shown URLs are updated.
  device.statusThumbnailUrls = ['high']
  await pictures.remove({ url: 'low', index: 0 })
  expect([device.statusThumbnailUrls, pictures.urls.value]).toEqual([['high'], ['high']])

  // Without a list in the answer, the index is looked up in the URLs that were loaded before.
  hub.faults.omit('GET /devices/awning', 'statusThumbnailUrls')
  await pictures.remove({ url: 'high', index: 0 })
  expect(device.statusThumbnailUrls).toEqual([])
})

test('pictures are found although their URLs get a new token with each response', async () => {
  await signIn()
  const device = hub.home.devices.find(({ id }) => id === 'awning')!
  const scope = effectScope()
  const open = () => scope.run(() => useStatusPictures(normalizeDevice(device)))!

  const emptyPlace = null as unknown as string
  device.statusThumbnailUrls = [emptyPlace, '/low?token=1', '/high?token=1']
  let pictures = open()
  device.statusThumbnailUrls = [emptyPlace, '/low?token=2', '/high?token=2']
  // The token differs from the hub's, but "/high" without its query is still found at index 2. The
  // empty place doesn't count when the keys are checked for duplicates.
  await pictures.remove({ url: '/high?token=1', index: 2 })
  expect(device.statusThumbnailUrls).toEqual([emptyPlace, '/low?token=2'])

  device.statusThumbnailUrls = ['/picture?id=1', '/picture?id=2']
  pictures = open()
  // Without their queries, both loaded URLs would be "/picture", so whole URLs are compared. The
  // new list alone has no duplicates, which is why the old one is checked too: otherwise the
  // picture with id 2 would be deleted instead of the missing one.
  device.statusThumbnailUrls = ['/picture?id=2']
  await pictures.remove({ url: '/picture?id=1', index: 0 })
  expect(device.statusThumbnailUrls).toEqual(['/picture?id=2'])
  scope.stop()
})

// Control and type are searched together, so one of them is enough: an empty control with
// "roller_blind" has positions because of "blind".
test.each([
  ['light', 'light', true, false],
  ['', 'roller_blind', false, true],
  ['Cover', 'shade_tilt', false, true],
  ['sensor', 'sensor', false, false],
])(
  'a %s of type %s: has an on state %s, has positions %s',
  (deviceControl, deviceType, hasOnState, hasPositions) => {
    expect(pictureStates({ deviceControl, deviceType })).toEqual({ hasOnState, hasPositions })
  },
)

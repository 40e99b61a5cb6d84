// @vitest-environment node
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { hubPictureUrl, userPictureUrl } from '@/shell/pictures'
import { useSystemStore } from '@/shell/useSystemStore'
import { question } from '@/ui/confirmDialog'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { sendImage } from './imagesApi'
import { uploadImages } from './uploadImages'
import { imageAddress, useImages } from './useImages'

// Replaces only the check for readable pictures and keeps the module's other functions. A file
// counts as unreadable if its name starts with "broken", so the tests need no real image data.
vi.mock('@/media/editor/pickedPictures', async (original) => ({
  ...(await original()),
  pictureFileError: async ({ name }: File) => (name.startsWith('broken') ? 'Broken' : null),
}))

runHub()
beforeEach(() => signIn())

/**
 * The content is only filler: the tests depend on the name and the size.
 */
const picture = (name: string, bytes = 10) =>
  new File([new Uint8Array(bytes)], name, { type: 'image/png' })

/**
 * Runs the composable in its own effect scope, because there is no component to own its watchers.
 * Each test must call `close` to stop them.
 */
async function openImages() {
  const scope = effectScope()
  const manager = scope.run(() => useImages())!
  await vi.waitFor(() => expect(manager.images.length).toBeGreaterThan(20))
  const imagesOf = (name: string) => manager.images.filter(({ entityName }) => entityName === name)
  const replace = async (name: string) => {
    // The promise is awaited only after the dialog is answered. Awaiting it here would hang,
    // because `replace` itself waits for that answer.
    const replacing = manager.replace(imagesOf(name)[0]!, picture('new.png'))
    await vi.waitFor(() => expect(question.value?.title).toMatch(/^Replace/))
    question.value!.answer(true)
    await replacing
  }
  return { manager, imagesOf, replace, close: () => scope.stop() }
}

test('the old picture is deleted only after a readable new one is stored', async () => {
  const { manager, imagesOf, replace, close } = await openImages()
  const [old] = imagesOf('Kitchen')
  // Not awaited, because an unreadable file leads to a notice that must first be answered below.
  void manager.replace(old!, picture('broken.png'))
  await vi.waitFor(() => expect(question.value?.title).toBe('Broken'))
  question.value!.answer(true)

  // The upload fails before anything is deleted, so the old picture must still be the only one for
  // the kitchen. The next `replace` succeeds, so the fault affects just one request.
  hub.faults.fail('POST /rooms/kitchen/images', 507, { error: 'The disk is full' })
  await replace('Kitchen')
  expect(manager.actions.status.text).toBe('Error: The disk is full')
  expect(imagesOf('Kitchen')).toEqual([old])

  await replace('Kitchen')
  expect(manager.actions.status.text).toBe('Image replaced successfully')
  expect(imagesOf('Kitchen').map(({ fileName }) => fileName)).toEqual(['new.png'])
  // After the upload, the list is read again with the kinds of the replaced picture as filters,
  // although the manager's own filters are still "all".
  expect(hub.journal.entries.map(({ path }) => path)).toContain(
    '/api/images?entityType=room&imageType=cover',
  )

  // The hub deletes a user's old picture by itself, so the app must not send a request to delete
  // it.
  const [avatar] = imagesOf('Anna Novak')
  // Taken before the replacement, so that the last check can show that the same stored address now
  // leads to a different URL.
  const address = hubPictureUrl(imageAddress(avatar!))
  await replace('Anna Novak')
  expect(hub.journal.of(`DELETE /images/${avatar!.id}`)).toEqual([])
  expect(imagesOf('Anna Novak').map(({ fileName }) => fileName)).toEqual(['new.png'])
  expect(hubPictureUrl(imageAddress(avatar!))).not.toBe(address)
  close()
})

test('after an upload, the new picture is shown everywhere, although its address may be the old one', async () => {
  const userPicture = userPictureUrl('anna')
  await sendImage({ entityType: 'user', entityId: 'anna', imageType: 'avatar' }, picture('a.png'))
  // The user's id is the same in both calls, so a different URL is what makes the browser load the
  // picture again.
  expect(userPictureUrl('anna')).not.toBe(userPicture)

  const system = useSystemStore()
  const homePicture = system.imageUrl
  const home = { entityType: 'system', entityId: 'system', imageType: 'thumbnail' }
  await sendImage(home, picture('b.png'))
  // `sendImage` doesn't wait until the system store has loaded again, so the new address arrives
  // some time later.
  await vi.waitFor(() => expect(system.imageUrl).not.toBe(homePicture))
})

test('the chosen filters are sent to the hub', async () => {
  const { manager, close } = await openImages()
  // The value "all" is sent as no parameter at all, so the first request has no query.
  expect(hub.journal.of('GET /images')[0]!.path).toBe('/api/images')
  // Both filters change in the same tick, so they lead to one request, which is the second in the
  // journal.
  Object.assign(manager, { entityType: 'note', imageType: 'avatar' })
  await vi.waitFor(() => expect(manager.actions.status.text).toMatch(/^No images uploaded yet/))
  expect(hub.journal.of('GET /images')[1]!.path).toBe(
    '/api/images?entityType=note&imageType=avatar',
  )
  close()
})

test('files that are too large or unreadable are left out and returned, and each uploaded file is reported', async () => {
  // The second file is one byte over the limit. The two good files stand around the bad ones, to
  // show that skipping a file doesn't end the loop.
  const files = [
    picture('a.png'),
    picture('huge.png', 50 * 1024 ** 2 + 1),
    picture('broken.png'),
    picture('b.png'),
  ]
  // A dashboard picture of type "x" doesn't have to be square, so the editor isn't opened for its
  // shape.
  const target = { entityType: 'dashboard', entityId: hub.home.dashboards[0]!.id, imageType: 'x' }
  const path = `POST /dashboards/${target.entityId}/floor-plans`
  const uploadedNames: string[] = []
  const skippedFiles = await uploadImages(files, target, ({ name }) => uploadedNames.push(name))
  expect([[...skippedFiles], uploadedNames]).toEqual([
    [
      ['Too large (max 50MB)', ['huge.png']],
      ['Not a readable picture', ['broken.png']],
    ],
    ['a.png', 'b.png'],
  ])

  // The first file, a.png, now fails and the error ends the whole call. So b.png is never sent,
  // and the list keeps the two names from the first upload.
  hub.faults.fail(path, 503, { error: 'Busy' })
  const failed = uploadImages(files, target, ({ name }) => uploadedNames.push(name))
  await expect(failed).rejects.toThrow('Busy')
  expect(uploadedNames).toHaveLength(2)
})

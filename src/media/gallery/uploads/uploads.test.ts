// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { endSession } from '@/core/session'
import { useToastStore } from '@/shell/useToastStore'
import { question } from '@/ui/confirmDialog'
import { useAuthStore } from '@/core/useAuthStore'
import { readTimeline, uploadMedia } from '../galleryApi'
import type { GalleryItem } from '../types'
import { takePhoto } from './takePhoto'
import { useUploadsStore } from './useUploadsStore'

// Vitest moves `vi.mock` above the imports, so the uploads store already gets these fakes when it
// is loaded.
vi.mock('../galleryApi', () => ({ readTimeline: vi.fn(), uploadMedia: vi.fn() }))
/**
 * An ordinary constant would not exist yet when the moved mock is set up, so `vi.hoisted` moves
 * this object up too.
 */
const camera = vi.hoisted(() => ({ getPhoto: vi.fn() }))
vi.mock('@capacitor/camera', () => ({
  Camera: camera,
  CameraResultType: { Uri: 'uri' },
  CameraSource: { Camera: 'CAMERA' },
}))
// Keeps the real module and replaces one function.
vi.mock('@/core/runtimeConfig', async (original) => ({
  ...(await original<object>()),
  isCloudMode: () => false,
}))

const page = new EventTarget()
// The tests run in Node, which has no `window`. The stub is `globalThis` itself, so a global
// stubbed later, such as `electronAPI`, is also found on `window`. Its listeners go to `page`,
// where a test can dispatch `beforeunload`. The methods are bound because an `EventTarget` method
// fails without its own object as `this`.
vi.stubGlobal(
  'window',
  Object.assign(globalThis, {
    addEventListener: page.addEventListener.bind(page),
    removeEventListener: page.removeEventListener.bind(page),
  }),
)

const send = vi.mocked(uploadMedia)
let uploads: ReturnType<typeof useUploadsStore>

beforeEach(() => {
  setActivePinia(createPinia())
  uploads = useUploadsStore()
  // The reset also discards one-time answers that an earlier test queued but didn't use.
  send.mockReset().mockResolvedValue()
  // An empty timeline means that no file counts as already stored, unless a test sets another
  // answer.
  vi.mocked(readTimeline).mockResolvedValue({ items: [], pages: 1 })
})

const file = (name: string, bytes = 10, type = 'image/png') =>
  new File([new Uint8Array(bytes)], name, { type })
const statusTexts = () => uploads.list.map(({ file: { name }, status }) => `${name} ${status}`)

test('files are uploaded five at a time, and failed ones can be sent again', async () => {
  // Batch 1 succeeds and batch 2 fails. Batch 3 gets the default success from `beforeEach`, which
  // shows that a failure doesn't stop the batches after it.
  send.mockResolvedValueOnce().mockRejectedValueOnce(new Error('The disk is full'))
  await uploads.upload(Array.from({ length: 12 }, (_, index) => file(`${index}`)))
  expect(send.mock.calls.map(([files]) => files.length)).toEqual([5, 5, 2])
  // Entries 4 to 10 cover both edges of the failed batch: 4 ends the first batch, 5 to 9 failed
  // together, and 10 starts the third.
  expect(statusTexts().slice(4, 11)).toEqual([
    '4 done',
    ...['5', '6', '7', '8', '9'].map((name) => `${name} error`),
    '10 done',
  ])
  // Failed files count as finished here, so the bar still reaches 100.
  expect([uploads.percent, uploads.running, uploads.finishedRuns]).toEqual([100, false, 1])
  expect(uploads.reason).toBe('The disk is full')

  await uploads.upload([file('later')])
  // A new upload drops the finished entries and keeps the failed ones: 5 failed and 1 new make 6.
  expect(statusTexts()).toHaveLength(6)
  expect(statusTexts().at(-1)).toBe('later done')
  await uploads.retry()
  expect(send.mock.lastCall?.[0].map(({ name }) => name)).toEqual(['5', '6', '7', '8', '9'])
  expect(statusTexts()).toHaveLength(6)
  expect([statusTexts()[0], uploads.reason]).toEqual(['5 done', ''])
  uploads.close()
  expect(statusTexts()).toEqual([])
})

test('a photo is not uploaded twice if the first response got lost', async () => {
  useAuthStore().user = { id: 'anna' } as never
  // Owner, name and size match the file "beach", whose default size is 10 bytes. The photo "dog"
  // differs from its file only in belonging to another user, so that file must be sent again.
  const storedPhoto = { userId: 'anna', originalFileName: 'beach', fileSize: 10 } as GalleryItem
  const othersPhoto = { ...storedPhoto, userId: 'jonas', originalFileName: 'dog' }
  send.mockRejectedValueOnce(new TypeError('No answer'))
  await uploads.upload([file('beach'), file('dog')])
  // The hub lists the photos only now, after the failed request, as if it had stored them and its
  // answer had got lost.
  vi.mocked(readTimeline).mockResolvedValue({ items: [storedPhoto, othersPhoto], pages: 1 })
  await uploads.retry()
  expect(send.mock.lastCall?.[0].map(({ name }) => name)).toEqual(['dog'])
  expect(statusTexts()).toEqual(['beach done', 'dog done'])
})

test('a failed upload shows a toast if the list of uploads is not on the screen', async () => {
  const toasts = () => useToastStore().toasts.map(({ message }) => message)
  send.mockRejectedValue(new Error('The disk is full'))
  uploads.isShown = true
  await uploads.upload([file('seen')])
  expect(toasts()).toEqual([])
  uploads.isShown = false
  await uploads.retry()
  expect(toasts()).toEqual(['Not uploaded: The disk is full. You can try again under Photos.'])
})

test('a second upload waits for the first, and the progress bar covers both', async () => {
  let respond = () => {}
  // Reports half of the batch as sent, then stays open until the test calls `respond`.
  send.mockImplementationOnce((_files, progress) => {
    progress(0.5)
    return new Promise((resolve) => (respond = resolve))
  })
  const first = uploads.upload([file('first'), file('second')])
  await vi.waitFor(() => expect(uploads.percent).toBe(50))
  const secondUpload = uploads.upload([file('third')])
  expect(statusTexts()).toEqual(['first pending', 'second pending', 'third pending'])
  // Half of two equal files is one file, and with the third file added that is 1 of 3, or 33
  // percent.
  expect(uploads.percent).toBe(33)
  expect(send).toHaveBeenCalledOnce()
  respond()
  await Promise.all([first, secondUpload])
  expect(statusTexts()).toEqual(['first done', 'second done', 'third done'])
  uploads.close()
})

const largePhoto = (name: string) => file(name, 3_000_000, 'image/jpeg')
/**
 * Chooses "Ask for each". The extra button only sets a flag; the dialog must still be answered.
 * `askAboutAll` takes `false` with the flag as "ask", and `false` alone as "withdraw".
 */
const askForEach = () => {
  question.value!.extraButton!.onSelect()
  question.value!.answer(false)
}
/**
 * `toMatch` with a string looks for a part of the title, so a quoted file name is enough.
 */
const waitForQuestion = (title: string) =>
  vi.waitFor(() => expect(question.value?.title).toMatch(title))

test('the browser asks before the page is closed during an upload', async () => {
  // `dispatchEvent` returns false if a listener called `preventDefault`, which is how a page
  // requests the browser's question.
  const isAsked = () => !page.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  let respond = () => {}
  send.mockReturnValueOnce(new Promise((resolve) => (respond = resolve)))
  expect(isAsked()).toBe(false)
  const uploading = uploads.upload([file('cake')])
  await vi.waitFor(() => expect(send).toHaveBeenCalled())
  expect(isAsked()).toBe(true)
  respond()
  await uploading
  await nextTick()
  expect(isAsked()).toBe(false)
})

test('during an upload, the desktop app keeps its window open with a toast, and closes it at the second try', async () => {
  vi.stubGlobal('electronAPI', {})
  // A fixed clock lets the test move between tries without waiting.
  const now = vi.spyOn(Date, 'now').mockReturnValue(100_000)
  let respond = () => {}
  send.mockReturnValueOnce(new Promise((resolve) => (respond = resolve)))
  const uploading = uploads.upload([file('cake')])
  await vi.waitFor(() => expect(send).toHaveBeenCalled())
  const tryToClose = () => page.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(tryToClose()).toBe(false)
  expect(useToastStore().toasts).toHaveLength(1)
  // 9 seconds after the refused try, closing is allowed. At 11 seconds it is refused again, so the
  // allowed try in between did not extend the time.
  now.mockReturnValue(109_000)
  expect(tryToClose()).toBe(true)
  now.mockReturnValue(111_000)
  expect(tryToClose()).toBe(false)
  now.mockRestore()
  // The stub would otherwise outlast this test and make later ones run as the desktop app.
  vi.stubGlobal('electronAPI', undefined)
  respond()
  await uploading
})

test('the user is asked about a large photo, but not about a large film', async () => {
  const uploading = uploads.upload([
    file('film.mp4', 3_000_000, 'video/mp4'),
    largePhoto('IMG_1.HEIC.jpg'),
  ])
  expect(statusTexts()).toEqual(['film.mp4 pending', 'IMG_1.HEIC.jpg pending'])
  // With a single large photo, the question about all of them is skipped. The size is counted in
  // units of 1024: 3,000,000 / 1,048,576 is about 2.9.
  await waitForQuestion('"IMG_1.HEIC.jpg" is large (2.9 MB). Open editor to resize before upload?')
  // In the dialog about one photo, the extra button means "Upload as it is".
  question.value!.extraButton!.onSelect()
  question.value!.answer(false)
  await uploading
  expect(statusTexts()).toEqual(['film.mp4 done', 'IMG_1.HEIC.jpg done'])
  uploads.close()
})

test('closing the dialog about a large photo leaves out only that photo', async () => {
  const uploading = uploads.upload([largePhoto('one'), file('small'), largePhoto('two')])
  await waitForQuestion('2 photos are large. Upload all as they are?')
  askForEach()
  await waitForQuestion('"one"')
  question.value!.answer(false)
  await waitForQuestion('"two"')
  // Even the small file waits until every question is answered, so all accepted files go out
  // together.
  expect(send).not.toHaveBeenCalled()
  question.value!.extraButton!.onSelect()
  question.value!.answer(false)
  await uploading
  expect(send.mock.calls.map(([files]) => files.map(({ name }) => name))).toEqual([
    ['small', 'two'],
  ])
  // The photo left out disappears from the list and no longer counts towards the percentage.
  expect([statusTexts(), uploads.percent]).toEqual([['small done', 'two done'], 100])

  const none = uploads.upload([largePhoto('three')])
  await waitForQuestion('"three"')
  question.value!.answer(false)
  await none
  // The count of calls is still 1: with its only photo left out, the upload sends no request.
  expect([send.mock.calls.length, uploads.running]).toEqual([1, false])
  uploads.close()
})

test('one choice can apply to several large photos', async () => {
  const uploading = uploads.upload(['one', 'two', 'three'].map(largePhoto))
  await waitForQuestion('3 photos are large')
  question.value!.answer(true)
  await uploading
  expect(statusTexts()).toEqual(['one done', 'two done', 'three done'])
  uploads.close()

  const secondUpload = uploads.upload([largePhoto('four'), file('small'), largePhoto('five')])
  await waitForQuestion('2 photos are large')
  // Without the extra button, `false` leaves out all large photos at once, and no question about a
  // single one follows.
  question.value!.answer(false)
  await secondUpload
  expect([statusTexts(), question.value]).toEqual([['small done'], undefined])
  uploads.close()
})

test('after sign-out, no more dialogs about large photos appear', async () => {
  const uploading = uploads.upload(['one', 'two'].map(largePhoto))
  await waitForQuestion('2 photos are large')
  // The session ends while the first dialog is open. `shrinkLargePhotos` compares sessions before
  // each photo, so the answer "Ask for each" leads to no further dialog and to an empty list of
  // uploads.
  endSession()
  askForEach()
  await uploading
  expect([question.value, send.mock.calls]).toEqual([undefined, []])
})

test('the camera returns a photo, or null if the user closes it', async () => {
  // Node's `fetch` can read a data address, so no server is needed. Four base64 characters hold 3
  // bytes, the size expected below.
  camera.getPhoto.mockResolvedValueOnce({ webPath: 'data:image/jpeg;base64,AAAA' })
  const photo = await takePhoto()
  expect([photo?.size, photo?.type]).toEqual([3, 'image/jpeg'])
  expect(photo?.name).toMatch(/^photo_\d+\.jpg$/)
  // `takePhoto` recognises a closed camera only by "cancel" in the error's message, in upper or
  // lower case. Any other error, such as a denied permission, reaches the caller.
  camera.getPhoto.mockRejectedValueOnce(new Error('User cancelled photos app'))
  expect(await takePhoto()).toBeNull()
  camera.getPhoto.mockRejectedValueOnce(new Error('Permission denied'))
  await expect(takePhoto()).rejects.toThrow('Permission denied')
})

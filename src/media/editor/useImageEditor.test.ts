/*
 * Tests the editor's queue and its fade-out with fake timers, through the same functions that
 * features and the dialog use. The editor's state belongs to the module and is shared by the
 * tests, so each test has to leave it closed and empty.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { endSession } from '@/core/session'
import { useImageEditor, type EditedImage } from './useImageEditor'

const editor = useImageEditor()
const result: EditedImage = { blob: new Blob(['x']), width: 3, height: 2, format: 'png' }

beforeEach(() => void vi.useFakeTimers())
// Closing only starts the fade-out. The timers must run before the real ones return, or the
// request would still be set in the next test.
afterEach(() => {
  editor.close()
  vi.runAllTimers()
  vi.useRealTimers()
})

test('opening the editor resolves with the saved picture, or with null after a cancel', async () => {
  const file = new File(['x'], 'me.jpg')
  const saved = editor.open(file, { title: 'Edit Avatar', aspectRatio: 1 })
  expect(editor.isOpen.value).toBe(true)
  expect(editor.imageSrc.value).toBe(file)
  expect(editor.options.value.title).toBe('Edit Avatar')
  editor.save(result)
  await expect(saved).resolves.toBe(result)
  expect(editor.isOpen.value).toBe(false)

  const cancelled = editor.open('/pictures/hall.jpg')
  editor.close()
  // The editor is already closed, so this late save is ignored and the promise keeps its null.
  editor.save(result)
  await expect(cancelled).resolves.toBeNull()
})

test('a picture that is opened while the last one fades out keeps its own options', async () => {
  void editor.open('/a', { title: 'A' })
  editor.close()
  // 200 of the 300 ms have passed, so the closed dialog still shows its title.
  vi.advanceTimersByTime(200)
  expect(editor.options.value.title).toBe('A')
  void editor.open('/b', { title: 'B' })
  // Opening B cancelled A's timer. Otherwise it would have cleared B's request 100 ms after B was
  // opened.
  vi.advanceTimersByTime(1000)
  expect(editor.imageSrc.value).toBe('/b')
  expect(editor.options.value.title).toBe('B')

  editor.close()
  vi.advanceTimersByTime(1000)
  expect(editor.imageSrc.value).toBeNull()
})

test('a second picture waits until the first is done', async () => {
  const first = editor.open('/a')
  const second = editor.open('/b')
  expect(editor.imageSrc.value).toBe('/a')
  editor.save(result)
  await expect(first).resolves.toBe(result)
  vi.advanceTimersByTime(1000)
  expect(editor.imageSrc.value).toBe('/b')
  editor.close()
  await expect(second).resolves.toBeNull()
})

test('after sign-out, a picture that was open in the editor is not uploaded', async () => {
  const onEdited = vi.fn()
  void editor.open('/a').then(onEdited)
  void editor.open('/b').then(onEdited)
  endSession()
  // The async variant also lets promise callbacks run, so a promise that was resolved by mistake
  // would reach `onEdited`.
  await vi.advanceTimersByTimeAsync(1000)
  expect(editor.isOpen.value).toBe(false)
  expect(editor.imageSrc.value).toBeNull()
  expect(onEdited).not.toHaveBeenCalled()
})

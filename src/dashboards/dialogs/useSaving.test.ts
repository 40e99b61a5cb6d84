/*
 * Checks what `useSaving` does when a request ends after its dialog was closed and opened again,
 * and when it ends in time.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope, ref } from 'vue'
import { useToastStore } from '@/shell/useToastStore'
import { useSaving } from './useSaving'

test('a late answer is told, and leaves the next opening of the dialog alone', async () => {
  setActivePinia(createPinia())
  // The scope lets the test stop the watcher that `useSaving` creates outside a component.
  const scope = effectScope()
  const open = ref(true)
  const { status, run } = scope.run(() => useSaving(open))!
  // Both changes happen in one go, so only a synchronous watcher notices them.
  const closedMeanwhile = async () => {
    open.value = false
    open.value = true
  }
  await run('save the widget', closedMeanwhile)
  expect(open.value).toBe(true)
  await run('save the widget', async () => {
    await closedMeanwhile()
    throw new Error('Not yours')
  })
  expect(open.value).toBe(true)
  expect(status.text).toBe('')
  expect(useToastStore().toasts.map(({ message }) => message)).toEqual([
    'Could not save the widget: Not yours',
  ])

  await run('save the widget', () => Promise.resolve())
  expect(open.value).toBe(false)
  scope.stop()
})

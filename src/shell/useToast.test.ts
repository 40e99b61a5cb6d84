/*
 * Checks with fake timers how long toasts stay when they use the default of their type, a duration
 * of their own or 0, and that one can be removed by its id.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { useToast } from './useToast'
import { useToastStore } from './useToastStore'

test('each toast closes after its own duration', () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const store = useToastStore()
  const toast = useToast()
  const shown = () => store.toasts.map(({ message }) => message).join(' ')

  toast.error('error')
  toast.success('saved')
  toast.info('long', 10_000)
  toast.warning('glimpsed', 0)
  const id = toast.info('closed')
  expect(id).toMatch(/^toast-\d+-[\da-z]{1,9}$/)
  store.removeToast(id)
  expect(shown()).toBe('error saved long glimpsed')

  // The clock now goes to 1, 3001, 5001 and 10,001 ms, just past the durations of 0, 3000, 5000
  // and 10,000.
  vi.advanceTimersByTime(1)
  expect(shown()).toBe('error saved long')
  vi.advanceTimersByTime(3000)
  expect(shown()).toBe('error long')
  vi.advanceTimersByTime(2000)
  expect(shown()).toBe('long')
  vi.advanceTimersByTime(5000)
  expect(shown()).toBe('')
  vi.useRealTimers()
})

/*
 * Checks that two clock screens no longer show a temperature once the weather can't be fetched any
 * more. The request function is mocked, so the test decides how each request ends, and fake timers
 * let a quarter of an hour pass at once.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { apiJson } from '@/core/transport'
import { createAppI18n } from '@/locales'
import PlayClock from './play/screens/PlayClock.vue'
import PanelScreensaver from './shell/PanelScreensaver.vue'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
})
afterEach(() => vi.useRealTimers())

test.each([
  ['a sleeping panel', PanelScreensaver],
  ['a television', PlayClock],
])('%s stops showing the weather when it is outdated', async (_, clock) => {
  vi.spyOn(console, 'error').mockReturnValue()
  const current = { temperature: 21, description: 'clear sky', icon: '' }
  // Only the first request succeeds. Every later one fails, so the 21° can't be renewed.
  vi.mocked(apiJson).mockResolvedValueOnce({ current }).mockRejectedValue(new Error('Away'))
  const screen = mount(clock, { global: { plugins: [createAppI18n()] } })
  await flushPromises()
  expect(screen.text()).toContain('21°')
  await vi.advanceTimersByTimeAsync(15 * 60_000)
  expect(screen.text()).not.toContain('21°')
  screen.unmount()
})

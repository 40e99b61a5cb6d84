import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useToastStore } from '@/shell/useToastStore'
import { loadAnewWhenOutdated } from './updates'

/** Reloading itself is the browser's: before it, the address is written into the history. */
const pushState = vi.spyOn(window.history, 'pushState')
const isLoadedAnew = () => pushState.mock.calls.length > 0

beforeAll(async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubGlobal('fetch', async () => new Response())
  const page = { template: '<main />' }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/', component: page }],
  })
  loadAnewWhenOutdated(router)
  await router.push('/')
})
beforeEach(() => {
  setActivePinia(createPinia())
  sessionStorage.clear()
  pushState.mockClear()
})

async function missPart() {
  const event = Object.assign(new Event('vite:preloadError'), { payload: new Error('404') })
  window.dispatchEvent(event)
  await vi.advanceTimersByTimeAsync(0)
}

const type = () => {
  const field = document.querySelector('input')!
  field.value = 'Lake House'
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
const press = () => document.querySelector<HTMLElement>('[role=switch]')!.click()

test.each([
  ['a form that nobody has changed', '<form><input></form>', () => {}, false],
  ['a search', '<input type="search">', type, false],
  ['a device that is switched', '<button role="switch"></button>', press, false],
  ['a form in which somebody has typed', '<form><input></form>', type, true],
  ['a form with another choice', '<form><button role="switch"></button></form>', press, true],
  ['a dialog', '<div role="dialog"></div>', () => {}, true],
  ['what somebody arranges', '<div data-editing></div>', () => {}, true],
])('a missing part and %s', async (_, markup, change, isHeld) => {
  document.body.innerHTML = markup
  change()
  await missPart()
  expect(isLoadedAnew()).toBe(!isHeld)
  if (!isHeld) return

  expect(useToastStore().toasts).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(5000)
  expect(isLoadedAnew()).toBe(false)
  document.body.innerHTML = ''
  await vi.advanceTimersByTimeAsync(1000)
  expect(isLoadedAnew()).toBe(true)
})

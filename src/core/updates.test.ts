/*
 * Checks when an open page reloads itself for a missing file, another time zone or a new build,
 * and when it holds back because something would be lost. The watcher is installed once for all
 * tests, so its listeners, timers and time of last touch carry over, while toasts, the tab's
 * storage and recorded reloads are reset before each test. Tests arrange the markup and the faked
 * hub's answer, send browser events and move the fake clock, then look for a recorded reload.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'
import { useToastStore } from '@/shell/useToastStore'
import { isPageCovered } from '@/ui/useIsVisible'
import { apiRequest } from './transport'
import { reloadWhenOutdated } from './updates'

/**
 * A test can't reload the page, so it recognises a reload by the call of `pushState` just before
 * it.
 */
const pushState = vi.spyOn(window.history, 'pushState')
const isLoadedAnew = () => pushState.mock.calls.length > 0
let refuses = false
/**
 * While this promise is pending, the faked hub doesn't answer. Undefined lets it answer at once.
 */
let answered: Promise<void> | undefined
let page = ''
let router: Router

beforeAll(async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubGlobal('fetch', async () => {
    await answered
    return new Response(page, { status: refuses ? 500 : 200 })
  })
  router = createRouter({
    history: createMemoryHistory(),
    routes: ['/', '/alarms'].map((path) => ({ path, component: { template: '<main />' } })),
  })
  reloadWhenOutdated(router)
  // Without a page already open, `beforeResolve` would let the navigation in the last test pass
  // without a reload.
  await router.push('/')
})
beforeEach(() => {
  setActivePinia(createPinia())
  // `canReload` refuses for 20 seconds after a reload. Some tests move the clock by only a few
  // seconds, so a time stored by the previous test would block the reload they expect.
  sessionStorage.clear()
  pushState.mockClear()
})

async function failToLoadFile() {
  const event = Object.assign(new Event('vite:preloadError'), { payload: new Error('404') })
  window.dispatchEvent(event)
  // Advancing by 0 ms lets the handler's awaited requests finish, but doesn't reach the next idle
  // check, which comes after a second.
  await vi.advanceTimersByTimeAsync(0)
}

const type = () => {
  const field = document.querySelector('input')!
  field.value = 'Lake House'
  field.dispatchEvent(new Event('input', { bubbles: true }))
}
const send = (path: string) => apiRequest(path, { method: 'PUT', hub: '192.168.1.2:80' })
const save = async () => {
  type()
  document.querySelector('form')!.dispatchEvent(new Event('submit', { bubbles: true }))
  await send('/home').catch(() => {})
}
/**
 * The hub refuses the form's own request and then accepts one for something else. That later
 * success must not make the typed text count as saved.
 */
const saveInVain = async () => {
  refuses = true
  await save()
  refuses = false
  await send('/lamp')
}
const press = () => document.querySelector<HTMLElement>('[role=switch]')!.click()

test.each([
  ['a form that nobody has changed', '<form><input></form>', () => {}, false],
  ['a search', '<input type="search">', type, false],
  ['a slider on the page', '<input type="range">', type, false],
  ['a form that stays after it was saved', '<form><input></form>', save, false],
  ['a form that the hub has refused', '<form><input></form>', saveInVain, true],
  ['a device that is switched', '<button role="switch"></button>', press, false],
  ['a form in which somebody has typed', '<form><input></form>', type, true],
  ['a form with another choice', '<form><button role="switch"></button></form>', press, true],
  ['a dialog', '<div role="dialog"></div>', () => {}, true],
  ['an element with data-editing', '<div data-editing></div>', () => {}, true],
])(
  'the page reloads for a missing file, but not while it would lose something: %s',
  async (_, markup, change, isHeld) => {
    document.body.innerHTML = markup
    await change()
    await failToLoadFile()
    expect(isLoadedAnew()).toBe(!isHeld)
    if (!isHeld) return

    expect(useToastStore().toasts).toHaveLength(1)
    // The idle check runs once a second, so about five checks find the page in use. The first
    // check after the markup is emptied reloads.
    await vi.advanceTimersByTimeAsync(5000)
    expect(isLoadedAnew()).toBe(false)
    document.body.innerHTML = ''
    await vi.advanceTimersByTimeAsync(1000)
    expect(isLoadedAnew()).toBe(true)
  },
)

test('a file whose loading was cancelled because the user leaves the page doesn’t count as missing', async () => {
  document.body.innerHTML = ''
  window.dispatchEvent(new Event('beforeunload'))
  await failToLoadFile()
  expect(isLoadedAnew()).toBe(false)
  expect(useToastStore().toasts).toEqual([])
  await vi.advanceTimersByTimeAsync(5000)
  await failToLoadFile()
  expect(isLoadedAnew()).toBe(true)
})

test('text that is typed while the hub is slow to respond is not lost by a reload', async () => {
  document.body.innerHTML = '<div role="dialog"></div>'
  await failToLoadFile()
  document.body.innerHTML = '<form><input></form>'
  let answer = () => {}
  answered = new Promise((resolve) => (answer = resolve))
  // This check finds the form untouched, stops the timer and waits for the hub. The typing below
  // falls into that wait, so the second look at the input has to start the timer again.
  await vi.advanceTimersByTimeAsync(1000)
  type()
  answer()
  await vi.advanceTimersByTimeAsync(5000)
  expect(isLoadedAnew()).toBe(false)
  document.body.innerHTML = ''
  await vi.advanceTimersByTimeAsync(1000)
  expect(isLoadedAnew()).toBe(true)
})

test('the page reloads in another time zone, but not while a dialog is open', async () => {
  const comeBack = () => document.dispatchEvent(new Event('visibilitychange'))
  comeBack()
  await vi.advanceTimersByTimeAsync(5000)
  expect(isLoadedAnew()).toBe(false)

  // Created before the constructor is mocked, because the mock would otherwise call itself.
  const there = new Intl.DateTimeFormat('en', { timeZone: 'Pacific/Apia' })
  const place = vi.spyOn(Intl, 'DateTimeFormat').mockImplementation(function () {
    return there
  })
  document.body.innerHTML = '<div role="dialog"></div>'
  comeBack()
  await vi.advanceTimersByTimeAsync(5000)
  expect(isLoadedAnew()).toBe(false)
  document.body.innerHTML = ''
  await vi.advanceTimersByTimeAsync(1000)
  expect(isLoadedAnew()).toBe(true)
  place.mockRestore()
})

const scriptTag = (name: string) => `<script type="module" src="/assets/${name}.js"></script>`
const minutes = (count: number) => vi.advanceTimersByTimeAsync(count * 60_000)

test('a new build is loaded when nobody has used the page for some time', async () => {
  // With this property present, `wouldMuteSound` returns false, so the hourly check may reload the
  // page itself.
  Object.assign(document, { wasDiscarded: false })
  document.head.innerHTML = page = scriptTag('old')
  // Two checks, because the first can come less than an hour after the last event of the previous
  // test, and then doesn't ask the hub.
  await minutes(120)
  // A page without a module script, such as a network's sign-in page, must not count as a new
  // build.
  page = '<h1>Sign in to this network</h1>'
  await minutes(60)
  page = scriptTag('new')
  for (const markup of ['<div role="dialog"></div>', '<p data-stays></p>']) {
    document.body.innerHTML = markup
    await minutes(60)
  }
  document.body.innerHTML = ''
  await minutes(30)
  // The next check comes about 30 minutes after this touch and does nothing. The one after it
  // comes after about 90 minutes, which is over the limit of 60.
  window.dispatchEvent(new Event('pointerdown'))
  await minutes(30)
  expect(isLoadedAnew()).toBe(false)
  await minutes(60)
  expect(isLoadedAnew()).toBe(true)

  // On a sleeping panel an open dialog doesn't prevent the reload, but text in a form does.
  pushState.mockClear()
  isPageCovered.value = true
  document.body.innerHTML = '<div role="dialog" data-editing></div><form data-editing></form>'
  await minutes(60)
  expect(isLoadedAnew()).toBe(false)
  document.querySelector('form')!.remove()
  await minutes(60)
  expect(isLoadedAnew()).toBe(true)
  isPageCovered.value = false
  document.body.innerHTML = ''
})

test('a page that couldn’t play sound after a reload waits for the next navigation', async () => {
  Reflect.deleteProperty(document, 'wasDiscarded')
  document.head.innerHTML = scriptTag('old')
  page = scriptTag('new')
  await minutes(180)
  expect(isLoadedAnew()).toBe(false)
  await router.push('/alarms')
  expect(isLoadedAnew()).toBe(true)
})

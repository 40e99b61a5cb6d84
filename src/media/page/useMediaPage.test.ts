/*
 * Runs `useMediaPage` in an empty component and checks which paths it requests, and when. A fake
 * `fetch` records each path without its `/api` prefix, and fake timers move the polling and the
 * search delay forward. The tests empty `requestedPaths` before each step, so that a check sees
 * only the requests of that step.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { usePanelsStore } from '@/panel/usePanelsStore'
import { useMediaPage } from './useMediaPage'

const players = [
  { id: 'radio', connected: true },
  { id: 'server', connected: false },
]
let requestedPaths: string[]

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  // Switch to fake timers before the page is mounted, or its interval and search delay would run
  // on the real clock.
  vi.useFakeTimers()
  requestedPaths = []
  vi.stubGlobal('fetch', async (url: string) => {
    const path = url.replace(/^.*\/api/, '')
    requestedPaths.push(path)
    // One request fails in every test, which shows that the other parts of the page load
    // regardless.
    if (path === '/touch-panels') return Response.json({ error: 'Not yours' }, { status: 403 })
    return Response.json(path === '/media-players' ? players : [])
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

async function openPage() {
  // `setup` runs during `mount`, so `page` is set before it is returned.
  let page!: ReturnType<typeof useMediaPage>
  const host = mount({ setup: () => void (page = useMediaPage()), template: '<div />' })
  await flushPromises()
  return { page, host }
}

test('the state of connected players is polled, but only while the page is open', async () => {
  const { host } = await openPage()
  expect(usePanelsStore().error).toBe('Not yours')
  expect(requestedPaths).toEqual(expect.arrayContaining(['/media-library', '/audio-zones']))

  requestedPaths = []
  // With an interval of 5 seconds, 10 seconds give two polls. `server` isn't connected, so it is
  // never asked.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(requestedPaths).toEqual(['/media-players/radio/state', '/media-players/radio/state'])
  host.unmount()
  requestedPaths = []
  await vi.advanceTimersByTimeAsync(20_000)
  expect(requestedPaths).toEqual([])
})

test('the library is searched after the user stops typing, and at once when the type changes', async () => {
  const { page, host } = await openPage()
  const { search, mediaType } = page.library
  requestedPaths = []
  // The texts are entered at 0, 300 and 600 ms, and each one restarts the delay of 400 ms. At 900
  // ms nothing has been sent yet; the request for `rai` follows at 1000 ms.
  for (const text of ['r', 'ra', 'rai']) {
    search.value = text
    await vi.advanceTimersByTimeAsync(300)
  }
  expect(requestedPaths).toEqual([])
  await vi.advanceTimersByTimeAsync(100)
  expect(requestedPaths).toEqual(['/media-library?search=rai'])

  requestedPaths = []
  search.value = 'rain'
  await flushPromises()
  mediaType.value = 'video'
  await flushPromises()
  expect(requestedPaths).toEqual(['/media-library?mediaType=video&search=rain'])
  // The change of type has already sent `rain` and stopped the waiting search, so no second
  // request may follow.
  await vi.advanceTimersByTimeAsync(1000)
  expect(requestedPaths).toHaveLength(1)
  host.unmount()
})

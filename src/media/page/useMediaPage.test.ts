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
let asked: string[]

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  vi.useFakeTimers()
  asked = []
  vi.stubGlobal('fetch', async (url: string) => {
    const path = url.replace(/^.*\/api/, '')
    asked.push(path)
    if (path === '/touch-panels') return Response.json({ error: 'Not yours' }, { status: 403 })
    return Response.json(path === '/media-players' ? players : [])
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

async function open() {
  let page!: ReturnType<typeof useMediaPage>
  const host = mount({ setup: () => void (page = useMediaPage()), template: '<div />' })
  await flushPromises()
  return { page, host }
}

test('the state of connected players is polled, but only while the page is open', async () => {
  const { host } = await open()
  expect(usePanelsStore().error).toBe('Not yours')
  expect(asked).toEqual(expect.arrayContaining(['/media-library', '/audio-zones']))

  asked = []
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked).toEqual(['/media-players/radio/state', '/media-players/radio/state'])
  host.unmount()
  asked = []
  await vi.advanceTimersByTimeAsync(20_000)
  expect(asked).toEqual([])
})

test('the library is searched after the user stops typing, and at once when the type changes', async () => {
  const { page, host } = await open()
  const { search, mediaType } = page.library
  asked = []
  for (const text of ['r', 'ra', 'rai']) {
    search.value = text
    await vi.advanceTimersByTimeAsync(300)
  }
  expect(asked).toEqual([])
  await vi.advanceTimersByTimeAsync(100)
  expect(asked).toEqual(['/media-library?search=rai'])

  asked = []
  search.value = 'rain'
  await flushPromises()
  mediaType.value = 'video'
  await flushPromises()
  expect(asked).toEqual(['/media-library?mediaType=video&search=rain'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked).toHaveLength(1)
  host.unmount()
})

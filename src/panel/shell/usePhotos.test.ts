/*
 * Runs `usePhotos` through a night on the wall with fake timers and a stubbed `fetch`. The test
 * changes the shared names between loads and checks which photo is shown after each slide or
 * reread.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { dispatchHubEvent } from '@/core/hubEvents'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { usePhotos } from './usePhotos'

const scope = effectScope()
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('the screensaver shows new photos, and no longer those that were deleted', async () => {
  vi.useFakeTimers()
  // The failed reread at the end logs a warning, which would clutter the test output.
  vi.spyOn(console, 'warn').mockReturnValue()
  let shared = ['cake', 'garden']
  vi.stubGlobal('fetch', async () => {
    return Response.json({ items: shared.map((name) => ({ url: `/${name}.jpg` })) })
  })
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  Object.assign(useTouchPanelStore(), { isPanelMode: true, panelId: 'hall' })
  const isAsleep = ref(false)
  const photo = scope.run(() => usePhotos(() => isAsleep.value))!
  const shows = (name: string) =>
    vi.waitFor(() => expect(photo.value ?? '').toContain(`/${name}.jpg`))
  const config = { screensaverSource: 'photos', screensaverSlideInterval: 15 }
  dispatchHubEvent('touch:registered', { panel: { id: 'hall', config } })
  await shows('cake')

  isAsleep.value = true
  await nextTick()
  await vi.advanceTimersByTimeAsync(15_000)
  await shows('garden')
  isAsleep.value = false
  // Let the watchers see the panel awake. Without this tick, they would compare asleep with
  // asleep, and the new list wouldn't be loaded.
  await nextTick()
  shared = ['candles', 'garden']
  isAsleep.value = true
  // The slideshow continues after the photo that was shown last.
  await vi.advanceTimersByTimeAsync(15_000)
  await shows('candles')

  shared = ['garden']
  // Ten minutes is the reread interval, so the list is read again once without any change of the
  // sleep state.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  await shows('garden')
  vi.stubGlobal('fetch', async () => Response.error())
  // A failed reread keeps the previous list, because `load` only replaces it after an answer.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  await shows('garden')
})

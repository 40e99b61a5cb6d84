/*
 * Follows `useScreensaverPhoto` through loading, sliding, waking and rereading, with fake timers
 * and a stubbed `fetch`. The names in `sharedPhotos` decide what the next load returns, so
 * changing them stands for photos being added or deleted on the hub.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { dispatchHubEvent } from '@/core/hubEvents'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { useScreensaverPhoto } from './useScreensaverPhoto'

const scope = effectScope()
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('the screensaver shows new photos, and no longer those that were deleted', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  let sharedPhotos = ['cake', 'garden']
  // The names are read at each request, so a later change of `sharedPhotos` shows up in the next
  // load.
  vi.stubGlobal('fetch', async () => {
    return Response.json({ items: sharedPhotos.map((name) => ({ url: `/${name}.jpg` })) })
  })
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  Object.assign(useTouchPanelStore(), { isPanelMode: true, panelId: 'hall' })
  const isAsleep = ref(false)
  const photo = scope.run(() => useScreensaverPhoto(() => isAsleep.value))!
  const expectPhoto = (name: string) =>
    vi.waitFor(() => expect(photo.value ?? '').toContain(`/${name}.jpg`))
  const config = { screensaverSource: 'photos', screensaverSlideInterval: 15 }
  dispatchHubEvent('touch:registered', { panel: { id: 'hall', config } })
  await expectPhoto('cake')

  isAsleep.value = true
  await nextTick()
  // One slide interval moves the index from 0 to 1, which is "garden".
  await vi.advanceTimersByTimeAsync(15_000)
  await expectPhoto('garden')
  isAsleep.value = false
  // Without this tick, waking and falling asleep again would cancel each other out, and the
  // watcher wouldn't load the new list.
  await nextTick()
  sharedPhotos = ['candles', 'garden']
  isAsleep.value = true
  // The slideshow continues after "garden", which was shown last. That is the end of the list, so
  // "candles" follows.
  await vi.advanceTimersByTimeAsync(15_000)
  await expectPhoto('candles')

  sharedPhotos = ['garden']
  // With "candles" gone, the reread after ten minutes leaves one photo at index 0, and the slides
  // pause.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  await expectPhoto('garden')
  vi.stubGlobal('fetch', async () => Response.error())
  // The request fails, but the photos from the last successful load stay.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  await expectPhoto('garden')
})

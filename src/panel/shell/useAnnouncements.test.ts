import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { dispatchHubEvent } from '@/core/hubEvents'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { enqueueAudio } from '@/media/audio/audioQueue'
import { speak } from '@/media/audio/speech'
import { useToastStore } from '@/shell/useToastStore'
import { useAnnouncements } from './useAnnouncements'

vi.mock('@/media/audio/audioQueue', async (original) => ({
  ...(await original<typeof import('@/media/audio/audioQueue')>()),
  enqueueAudio: vi.fn(async () => {}),
}))
vi.mock('@/media/audio/speech', () => ({ speak: vi.fn(), stopSpeaking: vi.fn() }))

const scope = effectScope()
const announce = (payload: object) =>
  dispatchHubEvent('touch:command', { command: 'announce', payload })

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  useTouchPanelStore().isPanelMode = true
})
afterEach(() => scope.stop())

test('recordings are played, and a failure is only reported if there is no text to read', async () => {
  const { announcement } = scope.run(useAnnouncements)!
  const toastMessages = () => useToastStore().toasts.map(({ message }) => message)
  const playedUrls = () => vi.mocked(enqueueAudio).mock.calls.map(([url]) => url)
  announce({})
  announce({ text: 'Dinner is ready' })
  announce({ audioUrl: '/api/announcements/1' })
  expect(playedUrls()).toEqual(['/api/announcements/1'])
  // The second announcement has no text. The text of the first one is still shown, because somebody
  // may be reading it.
  expect(announcement.value?.text).toBe('Dinner is ready')
  expect(speak).toHaveBeenCalledTimes(1)

  vi.mocked(enqueueAudio).mockRejectedValue(new Error('Sound was blocked for too long'))
  announce({ text: 'Come down', audioUrl: '/api/announcements/2' })
  announce({ audioUrl: '/api/announcements/3' })
  await vi.waitFor(() => expect(toastMessages()).toHaveLength(1))
})

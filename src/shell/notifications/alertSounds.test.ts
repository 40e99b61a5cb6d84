import { afterEach, expect, test, vi } from 'vitest'
import { setAudioVolume } from '@/media/audio/audioQueue'
import { speak as say } from '@/media/audio/speech'
import { speak } from './alertSounds'

vi.mock('@/media/audio/speech', () => ({ canSpeak: () => true, speak: vi.fn() }))

afterEach(() => setAudioVolume(1))

test('a panel reads notifications as loud as it was set, and critical ones always aloud', () => {
  const volumeOf = (level?: string) => {
    vi.mocked(say).mockClear()
    speak('The washing machine has finished', level)
    return vi.mocked(say).mock.lastCall?.[1]
  }
  expect([volumeOf(), volumeOf('critical')]).toEqual([0.8, 1])
  setAudioVolume(0.5)
  expect([volumeOf(), volumeOf('critical')]).toEqual([0.4, 1])
  setAudioVolume(0)
  expect([volumeOf('warning'), volumeOf('critical')]).toEqual([undefined, 1])
})

/*
 * Checks which volume reaches the speech module for each level, with speech itself mocked.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { setAudioVolume } from '@/media/audio/audioQueue'
import { speak as say } from '@/media/audio/speech'
import { speak } from './alertSounds'

vi.mock('@/media/audio/speech', () => ({ canSpeak: () => true, speak: vi.fn() }))

afterEach(() => setAudioVolume(1))

test('reads notifications at the set volume, and critical ones always at full volume', () => {
  const volumeOf = (level?: string) => {
    // Without this, a call that stays silent would return the volume of the previous one.
    vi.mocked(say).mockClear()
    speak('The washing machine has finished', level)
    return vi.mocked(say).mock.lastCall?.[1]
  }
  expect([volumeOf(), volumeOf('critical')]).toEqual([0.8, 1])
  setAudioVolume(0.5)
  // Normal texts get 0.8 times the set volume: 0.8 * 0.5 = 0.4.
  expect([volumeOf(), volumeOf('critical')]).toEqual([0.4, 1])
  setAudioVolume(0)
  expect([volumeOf('warning'), volumeOf('critical')]).toEqual([undefined, 1])
})

/*
 * Tests the alarm player with a fake audio context and fake timers, so nothing is heard and no
 * real time passes. `startedTones` logs the tones as they are started, while `playingTones` holds
 * those that haven't been disconnected yet. All tests share one context, so its state and both
 * collections are reset before each test, and a loop that is still running is stopped after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  playAlarmSoundOnce,
  soundIsBlocked,
  startAlarmSoundLoop,
  stopAlarmSound,
  stopSingleSound,
} from './alarmPlayer'

let playingTones = new Set<object>()
let startedTones: { frequency: number; at: number; end: number }[] = []
let touchPage: () => void

class FakeAudioContext extends EventTarget {
  state = 'running'
  /**
   * This clock stands still, even when the fake timers advance.
   */
  currentTime = 0
  destination = {}
  resume = async () => {
    // Imitates a browser that blocks sound until the user touches the page: a suspended context
    // stays pending until `touchPage` is called.
    if (this.state !== 'running') await pageTouch
    this.state = 'running'
  }
  createGain = () => ({
    gain: { setValueAtTime() {}, linearRampToValueAtTime() {} },
    connect() {},
    disconnect() {},
  })
  createOscillator() {
    const tone = { frequency: 0, at: 0, end: 0 }
    return {
      frequency: { setValueAtTime: (value: number) => (tone.frequency = value) },
      connect() {},
      disconnect: () => playingTones.delete(tone),
      start: (at: number) => {
        tone.at = at
        startedTones.push(tone)
        playingTones.add(tone)
      },
      // Only records the scheduled end. A tone leaves `playingTones` when it is disconnected, not
      // when it ends.
      stop: (at = 0) => (tone.end = at),
    }
  }
}
const context = new FakeAudioContext()
let pageTouch: Promise<void>
// This can't be an arrow function, because those can't be called with `new`. As it returns an
// object, `new` yields the shared context.
vi.stubGlobal('AudioContext', function () {
  return context
})

beforeEach(() => {
  vi.useFakeTimers()
  // A promise that was resolved by an earlier test would let `resume` through at once.
  pageTouch = new Promise((resolve) => (touchPage = resolve))
  playingTones = new Set()
  startedTones = []
  context.state = 'running'
})
afterEach(() => stopAlarmSound())

// Every plain object inherits a property named `constructor`, so a careless lookup of a sound by
// that name would find a function instead of tones.
test.each([
  ['classic-alarm', [880, 880, 880], 1500],
  ['gentle-chime', [523, 659, 784, 1047], 2200],
  ['constructor', [880], 1000],
])('%s repeats until it is stopped, with all scheduled tones', async (sound, notes, every) => {
  await startAlarmSoundLoop(sound)
  expect(startedTones.map(({ frequency }) => frequency)).toEqual(notes)
  await vi.advanceTimersByTimeAsync(every * 3)
  // The first round plays at once and three more follow, so three notes give 12 started tones.
  expect(startedTones).toHaveLength(notes.length * 4)
  expect(playingTones.size).toBe(notes.length)
  stopAlarmSound()
  expect(playingTones.size).toBe(0)
  await vi.advanceTimersByTimeAsync(every * 3)
  expect(startedTones).toHaveLength(notes.length * 4)
})

test('a timer’s sound or a preview doesn’t stop a ringing alarm', async () => {
  await startAlarmSoundLoop('classic-alarm')
  await playAlarmSoundOnce('bell')
  stopSingleSound()
  expect(startedTones).toHaveLength(6)
  await vi.advanceTimersByTimeAsync(1500)
  // The bell is still playing, together with the second round of the alarm.
  expect([...playingTones]).toEqual(startedTones.slice(3))
  expect(startedTones.slice(6).map(({ frequency }) => frequency)).toEqual([880, 880, 880])
  stopAlarmSound()
  expect(playingTones.size).toBe(0)
})

test('a new single sound stops the one before', async () => {
  await playAlarmSoundOnce('bell')
  await playAlarmSoundOnce('digital-beep')
  expect([...playingTones]).toEqual(startedTones.slice(3))
})

test('before the first touch an alarm waits and then rings, while a single sound is skipped', async () => {
  context.state = 'suspended'
  const once = playAlarmSoundOnce('bell')
  await vi.advanceTimersByTimeAsync(60_000)
  const loop = startAlarmSoundLoop('digital-beep')
  expect(soundIsBlocked.value).toBe(true)
  expect(startedTones).toEqual([])
  touchPage()
  await Promise.all([once, loop])
  expect(soundIsBlocked.value).toBe(false)
  expect(startedTones.map(({ frequency }) => frequency)).toEqual([1000, 1200])

  pageTouch = new Promise((resolve) => (touchPage = resolve))
  context.state = 'suspended'
  const late = playAlarmSoundOnce('bell')
  await vi.advanceTimersByTimeAsync(60_000)
  touchPage()
  await late
  // Nothing has stopped the alarm, so the unchanged count of two also shows that its rounds add no
  // tones while the context is suspended.
  expect(startedTones).toHaveLength(2)
})

test('an alarm that begins during a phone call rings after the call', async () => {
  const resume = vi.spyOn(context, 'resume').mockRejectedValue(new Error('Interrupted'))
  await expect(startAlarmSoundLoop('bell')).rejects.toThrow('Interrupted')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(startedTones).toEqual([])
  // From here on `resume` works again. The alarm has to start within a second by itself, although
  // its first start was rejected.
  resume.mockRestore()
  await vi.advanceTimersByTimeAsync(1000)
  expect(startedTones).not.toEqual([])
})

test('a sound that is stopped before the first touch never plays', async () => {
  context.state = 'suspended'
  const loop = startAlarmSoundLoop('bell')
  // The start is still waiting for `resume` here, so it has to notice afterwards that it was
  // cancelled.
  stopAlarmSound()
  expect(soundIsBlocked.value).toBe(false)
  touchPage()
  await loop
  expect(startedTones).toEqual([])
})

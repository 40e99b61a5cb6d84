/*
 * Checks chunk scheduling, volume and clock sync against a fake `AudioContext` and fake timers.
 * Tests send hub events as the hub would, and the stream code answers by starting and stopping
 * fake sources. Each start or stop is recorded in `sources`, which the assertions read. Every test
 * begins with an empty record, and the stream is closed before real timers return.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { startTalk } from '@/calls/talks'
import { dispatchHubEvent } from '@/core/hubEvents'
import { useSocketStore } from '@/core/useSocketStore'
import { serverNow, syncServerClock } from './serverClock'
import { setZoneVolume, startZoneStream, stopZoneStream, waitsForTouch } from './zoneStream'

/** A fake context whose `currentTime` follows the fake timers. */
class FakeAudioContext extends EventTarget {
  static current: FakeAudioContext
  state = 'running'
  destination = {}
  /**
   * The target is applied at once instead of gradually, so a test can read the level right after a
   * change.
   */
  gain = { value: 0, setTargetAtTime: (value: number) => (this.gain.value = value) }
  constructor() {
    super()
    FakeAudioContext.current = this
  }
  get currentTime() {
    return performance.now() / 1000
  }
  resume = async () => {}
  /**
   * Both values describe the same moment, so the fake output has no delay and the audible time
   * equals `currentTime`.
   */
  getOutputTimestamp = () => ({ contextTime: this.currentTime, performanceTime: performance.now() })
  /**
   * All gain nodes of a context share one `gain` object, so a test can keep reading it after the
   * stream restarts.
   */
  createGain = () => ({ gain: this.gain, connect() {} })
  createBuffer = (_: number, length: number, rate: number) => ({
    duration: length / rate,
    getChannelData: () => new Float32Array(length),
  })
  createBufferSource() {
    const source = {
      buffer: { duration: 0 },
      connect() {},
      start: (at: number) => sources.push({ from: at, until: at + source.buffer.duration, source }),
      // Needs an earlier `start`, which adds the record. A source stopped before it begins ends
      // before its start, for example [3, 2].
      stop: (at: number) => {
        sources.find((one) => one.source === source)!.until = at
      },
    }
    return source
  }
}
let sources: { from: number; until: number; source: object }[] = []

/**
 * 48,000 frames of two 16-bit samples, so 4 bytes per frame.
 */
const ONE_SECOND = new ArrayBuffer(48_000 * 4)
const localNow = () => performance.timeOrigin + performance.now()

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'debug').mockReturnValue()
  vi.stubGlobal('AudioContext', FakeAudioContext)
  setActivePinia(createPinia())
  sources = []
})
afterEach(() => {
  stopZoneStream()
  vi.useRealTimers()
})

/** Receives a chunk with one second of music that has to start in `seconds` seconds. */
async function receiveChunk(seconds: number) {
  // Advancing by 0 ms lets pending promises settle, because the listener awaits the clock sync
  // before it schedules.
  dispatchHubEvent('zone:audio:chunk', { data: ONE_SECOND, playAtMs: serverNow() + seconds * 1000 })
  await vi.advanceTimersByTimeAsync(0)
}
const playedTimes = () =>
  sources.map(({ from, until }) =>
    [from, until].map((at) => Math.round(at - performance.now() / 1000)),
  )

test('the next song stops the previous one, and a pause stops everything', async () => {
  startZoneStream()
  await receiveChunk(1)
  await receiveChunk(2)
  await receiveChunk(3)
  // Forgets the previous end, so the chunk at 2 isn't continuous and cuts everything that would
  // end after 2.
  dispatchHubEvent('zone:stream:start')
  await receiveChunk(2)
  await receiveChunk(3)
  expect(playedTimes()).toEqual([
    [1, 2],
    [2, 2],
    [3, 2],
    [2, 3],
    [3, 4],
  ])
  // The user also skips the second song before it has begun. This must not bring back the chunks of
  // the first song, which were already stopped.
  dispatchHubEvent('zone:stream:start')
  await receiveChunk(3)
  // The stop at 3 skips sources whose end is already 3 or less. Stopping this one again would move
  // its end from 2 to 3.
  expect(playedTimes()[2]).toEqual([3, 2])
  stopZoneStream()
  expect(sources.every(({ until }) => until <= performance.now() / 1000)).toBe(true)
})

test('music that arrives before the first touch isn’t played later', async () => {
  startZoneStream()
  const { current } = FakeAudioContext
  current.state = 'suspended'
  current.dispatchEvent(new Event('statechange'))
  expect(waitsForTouch.value).toBe(true)
  await receiveChunk(1)
  expect(sources).toEqual([])
  current.state = 'running'
  current.dispatchEvent(new Event('statechange'))
  await receiveChunk(1)
  expect([waitsForTouch.value, sources.length]).toEqual([false, 1])
})

test('the volume stays between 0 and 100, is kept for the next stream, and is 0 during a call', async () => {
  // No stream is running yet: the limited value is stored and read when the next one opens.
  setZoneVolume(150)
  startZoneStream()
  const { gain } = FakeAudioContext.current
  expect(gain.value).toBe(1)
  setZoneVolume(-5)
  expect(gain.value).toBe(0)
  setZoneVolume()
  expect(gain.value).toBe(0.8)

  const endTalk = startTalk(() => {})
  // The watcher on `isTalking` runs asynchronously, so the gain changes only after a tick.
  await nextTick()
  expect(gain.value).toBe(0)
  // During the call, another room turns up the volume, and the next song begins.
  setZoneVolume(90)
  expect(gain.value).toBe(0)
  startZoneStream()
  expect(FakeAudioContext.current.gain.value).toBe(0)
  endTalk()
  await nextTick()
  expect(gain.value).toBe(0.9)
})

test('the hub’s time is right although some responses were slow, and is kept if there is no response', async () => {
  // One return delay per sample, after 3 ms on the way out. The quick samples take 6 ms, so the
  // limit is 2 * 6 + 1 = 13 ms and only those three remain. The 400 ms response alone would give
  // 5003 - 403 / 2 = 4801.5, which would also be the median if no sample were left out.
  const responseDelays = [3, 3, 400, 500, 3, 600, 700, 450]
  const send = vi.spyOn(useSocketStore(), 'emit').mockImplementation((_event, _ping, answer) => {
    setTimeout(() => {
      const serverTime = localNow() + 5000
      setTimeout(() => (answer as (reply: object) => void)({ serverTime }), responseDelays.shift())
    }, 3)
    return true
  })
  const pendingSync = syncServerClock()
  await vi.runAllTimersAsync()
  await pendingSync
  expect(serverNow() - localNow()).toBeCloseTo(5000, 0)

  // The ping counts as sent but is never answered, so no sample is collected and the old offset
  // stays.
  send.mockReturnValue(true)
  const syncWithoutResponse = syncServerClock()
  await vi.advanceTimersByTimeAsync(2000)
  await syncWithoutResponse
  expect(serverNow() - localNow()).toBeCloseTo(5000, 0)
})

/*
 * Exercises the sound queue, the live broadcast, the call tones and the sample conversion against
 * a fake Web Audio API. Fake sources put themselves into `sources` when they start, and a test
 * ends a sound by calling `stop()`, which runs `onended`. The tested modules keep their audio
 * contexts between tests, so `contexts` is never cleared, and a test that suspends audio changes
 * the state of all its entries. Audio time stands still at `now` unless a test moves it.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { enqueueAudio, getAudioVolume, setAudioVolume } from './audioQueue'
import { playBroadcastChunk, startBroadcastPlayback, stopBroadcastPlayback } from './broadcast'
import { isRinging, startRingbackTone, startRingTone } from './callTones'
import { floatTo16BitPcm } from './microphone'

class Source extends EventTarget {
  buffer: { url?: string; duration: number } | null = null
  onended: (() => void) | null = null
  startedAt = 0
  connect() {}
  start(at = 0) {
    this.startedAt = at
    sources.push(this)
  }
  /**
   * Stands both for a sound reaching its end and for an interruption, since `onended` follows in
   * both cases. Broadcast sources have no `onended`.
   */
  stop() {
    this.onended?.()
  }
}

let now = 0
let sources: Source[] = []
let oscillators = 0
const audioParam = () => ({ value: 0, setValueAtTime() {}, linearRampToValueAtTime() {} })

const contexts: FakeAudioContext[] = []
/**
 * What `resume` waits for. It is already resolved by default, so a suspended context starts again
 * without a touch.
 */
let untilTouched = Promise.resolve()

class FakeAudioContext extends EventTarget {
  state = 'running'
  constructor() {
    super()
    contexts.push(this)
  }
  resume = async () => {
    await untilTouched
    this.state = 'running'
  }
  destination = {}
  get currentTime() {
    return now
  }
  createGain = () => ({ gain: audioParam(), connect() {}, disconnect() {} })
  createBufferSource = () => new Source()
  createOscillator() {
    oscillators++
    return { frequency: audioParam(), connect() {}, start() {}, stop() {} }
  }
  /**
   * The duration sets where the next broadcast chunk starts: 4096 frames at 16,000 Hz last 0.256
   * seconds.
   */
  createBuffer = (_: number, frames: number, rate: number) => {
    if (!frames) throw new RangeError('An empty buffer')
    return { duration: frames / rate, copyToChannel() {} }
  }
  /**
   * The fake `fetch` answers with the path as the body, so the decoded buffer carries the path and
   * `playedUrls` can tell the sounds apart.
   */
  decodeAudioData = async (bytes: ArrayBuffer) => ({ url: new TextDecoder().decode(bytes) })
}

const playedUrls = () => sources.map(({ buffer }) => buffer?.url)

beforeAll(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  await loadRuntimeConfig()
  vi.stubGlobal('AudioContext', FakeAudioContext)
  vi.stubGlobal('fetch', async (url: URL) =>
    url.pathname === '/gone' ? new Response('', { status: 404 }) : new Response(url.pathname),
  )
})
beforeEach(() => {
  now = 0
  sources = []
})

test('sounds play one after another, and one that can’t be loaded is skipped', async () => {
  const first = enqueueAudio('/first')
  const missingSound = enqueueAudio('/gone')
  const last = enqueueAudio('/last')
  await vi.waitFor(() => expect(playedUrls()).toEqual(['/first']))
  sources[0]!.stop()
  await first
  // `/gone` is only fetched once `/first` has ended, so its promise can't reject before this line
  // handles it.
  await expect(missingSound).rejects.toThrow('Audio fetch failed: 404')
  await vi.waitFor(() => expect(playedUrls()).toEqual(['/first', '/last']))
  sources[1]!.stop()
  await last
})

test('an urgent sound stops the current one and clears the queue', async () => {
  const interrupted = [enqueueAudio('/one'), enqueueAudio('/two')]
  await vi.waitFor(() => expect(playedUrls()).toEqual(['/one']))
  // `/most-urgent` is added while `/urgent` is still being fetched, so `/urgent` must never be
  // played.
  interrupted.push(enqueueAudio('/urgent', 'urgent'), enqueueAudio('/later'))
  // `/urgent` already counts as the playing entry while it is being fetched, so this call rejects
  // it together with the queued `/later`.
  const urgent = enqueueAudio('/most-urgent', 'urgent')
  for (const result of await Promise.allSettled(interrupted)) {
    expect(result).toMatchObject({ reason: { message: 'Interrupted by urgent audio' } })
  }
  // The fake `fetch` ignores the abort signal, so `/urgent` is still loaded and decoded. Only the
  // signal check after decoding keeps it out of this list.
  await vi.waitFor(() => expect(playedUrls()).toEqual(['/one', '/most-urgent']))
  sources[1]!.stop()
  await urgent
})

test('announcements that were blocked for too long are not played at the first touch', async () => {
  // The fake timers also replace `Date`, from which the queue works out how long a sound has been
  // waiting.
  vi.useFakeTimers()
  let touch = () => {}
  untilTouched = new Promise((resolve) => (touch = resolve))
  contexts.forEach((context) => (context.state = 'suspended'))
  // Both are requested at the same moment. `/dinner` waits the full 10,000 ms, which leaves 0 ms
  // for `/laundry`, so it is dropped right after.
  const blockedSounds = Promise.allSettled([enqueueAudio('/dinner'), enqueueAudio('/laundry')])
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect((await blockedSounds).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  // Its waiting time starts now, so it is still fresh when the touch comes.
  const doorbell = enqueueAudio('/doorbell')
  touch()
  await vi.waitFor(() => expect(playedUrls()).toEqual(['/doorbell']))
  sources[0]!.stop()
  await doorbell
  vi.useRealTimers()
})

test('a sound that a phone call has suspended continues when the next one is added', async () => {
  const first = enqueueAudio('/first')
  await vi.waitFor(() => expect(playedUrls()).toEqual(['/first']))
  contexts.forEach((context) => (context.state = 'suspended'))
  const next = enqueueAudio('/next')
  // Adding `/next` doesn't start it, but `playNext` asks for the context, and that resumes it.
  await vi.waitFor(() => expect(contexts.some(({ state }) => state === 'running')).toBe(true))
  sources[0]!.stop()
  await first
  await vi.waitFor(() => expect(playedUrls()).toEqual(['/first', '/next']))
  sources[1]!.stop()
  await next
})

test('the volume stays between 0 and 1', () => {
  setAudioVolume(1.5)
  expect(getAudioVolume()).toBe(1)
  setAudioVolume(-1)
  expect(getAudioVolume()).toBe(0)
})

test('the ring of an incoming call comes before the ringback tone, and each call stops only its own tone', () => {
  vi.useFakeTimers()
  /**
   * Calls `change`, and returns how many notes begin from then on within `ms`. A round of the ring
   * has 8 notes, a round of the ringback tone 2.
   */
  const notesAfter = (change: () => void, ms = 0) => {
    oscillators = 0
    // The first round is scheduled synchronously, so it is counted even if `ms` is 0.
    change()
    vi.advanceTimersByTime(ms)
    return oscillators
  }
  let [endOutgoingCall, endDoor, endCall] = [() => {}, () => {}, () => {}]
  expect(notesAfter(() => (endOutgoingCall = startRingbackTone()))).toBe(2)
  expect(notesAfter(() => (endDoor = startRingTone()))).toBe(8)
  // The ring is already playing, so a second incoming call doesn't restart it.
  expect(notesAfter(() => (endCall = startRingTone()))).toBe(0)
  expect(notesAfter(endCall, 3850)).toBe(8)
  // Stopping the same call again does nothing: the door still rings, and its next round comes
  // after 3850 ms.
  expect(notesAfter(endCall, 3850)).toBe(8)
  expect(isRinging.value).toBe(true)
  // With the last incoming call gone, the outgoing call that is still waiting gets its ringback
  // tone back.
  expect(notesAfter(endDoor)).toBe(2)
  expect(isRinging.value).toBe(false)
  // 10 seconds are longer than the ringback interval of 6 seconds, so a timer left running would
  // be noticed.
  expect(notesAfter(endOutgoingCall, 10_000)).toBe(0)
  vi.useRealTimers()
})

test('the chunks of an announcement play without gaps, and a late chunk plays at once', () => {
  const chunk = new Int16Array(4096).buffer
  playBroadcastChunk(chunk)
  startBroadcastPlayback()
  playBroadcastChunk(chunk)
  // Three bytes can't be read as 16-bit samples. The chunk is skipped and leaves the next start
  // time as it was.
  playBroadcastChunk(new ArrayBuffer(3))
  playBroadcastChunk(chunk)
  now = 2
  playBroadcastChunk(chunk)
  // While the browser blocks sound, chunks must be dropped. Otherwise they would all be played at
  // the first touch of the page.
  untilTouched = new Promise(() => {})
  contexts.forEach((context) => (context.state = 'suspended'))
  playBroadcastChunk(chunk)
  // Let the context run again, so that only `stopBroadcastPlayback` can be the reason why the last
  // chunk is dropped.
  contexts.forEach((context) => (context.state = 'running'))
  stopBroadcastPlayback()
  playBroadcastChunk(chunk)
  // The second chunk follows the first after 0.256 seconds. The third would be due at 0.612, but
  // the time is already 2, so it starts 0.01 seconds later.
  expect(sources.map(({ startedAt }) => startedAt)).toEqual([0.1, 0.1 + 0.256, 2.01])
})

test('samples are converted to 16-bit integers, and clipped at the limits', () => {
  const samples = new Float32Array([-1.5, -1, -0.5, 0, 0.5, 1, 1.5])
  // Negative samples are scaled by 32768 and the others by 32767, then cut off towards zero: 0.5
  // gives 16383.5, and so 16383.
  expect([...floatTo16BitPcm(samples)]).toEqual([-32768, -32768, -16384, 0, 16383, 32767, 32767])
})

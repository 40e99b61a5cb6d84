/*
 * Runs the recorder and the wake word streamer against fakes of the browser's microphone,
 * `MediaRecorder` and `AudioContext`, which are installed anew before each test. Every stream that
 * is opened leaves its track in `openedTracks`, where a test can see whether it was stopped. Sound
 * is fed in by hand, through `FakeRecorder.current` for recordings and through `processor` for the
 * wake word stream. Both are set only once recording or streaming has started, so a test must
 * await the start first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { AudioRecorder } from './AudioRecorder'
import { WakeWordStreamer } from './WakeWordStreamer'

let openedTracks: { stopped: boolean; onended?: () => void }[] = []
let allowMicrophone: (() => void) | undefined

function openStream() {
  const track = { stopped: false, label: 'Microphone', stop: () => (track.stopped = true) }
  openedTracks.push(track)
  return { getTracks: () => [track], getAudioTracks: () => [track] }
}

class FakeRecorder extends EventTarget {
  static current: FakeRecorder
  /**
   * Accepts a single format, so the first test can expect that the recorder has chosen exactly
   * this one.
   */
  static isTypeSupported = (type: string) => type === 'audio/mp4'
  state = 'inactive'
  ondataavailable: ((event: { data: object }) => void) | null = null
  onstop: (() => void) | null = null
  start() {
    this.state = 'recording'
    FakeRecorder.current = this
  }
  /** Records a piece whose bytes take `delay` milliseconds to read. */
  hear(text: string, delay: number) {
    const data = new Blob([text])
    const bytes = new TextEncoder().encode(text).buffer
    // The delay lets a later piece be readable before an earlier one, which is how the order of
    // the pieces is put to the test.
    data.arrayBuffer = () => new Promise((resolve) => setTimeout(() => resolve(bytes), delay))
    this.ondataavailable?.({ data })
  }
  stop() {
    this.state = 'inactive'
    // As in a browser, the remaining sound is delivered before the `stop` event. Its bytes are
    // readable only 5 ms later, so the recorder has to wait for them after the event.
    this.hear('last', 5)
    this.dispatchEvent(new Event('stop'))
  }
}

class FakeAudioContext extends EventTarget {
  state = 'running'
  destination = {}
  createMediaStreamSource = () => ({ connect() {} })
  /**
   * Also stores the node in `processor`, so that a test can call the `onaudioprocess` that was
   * attached to it.
   */
  createScriptProcessor = () => (processor = { onaudioprocess: null, connect() {} })
  close = async () => {}
}
let processor: { onaudioprocess: ((event: object) => void) | null; connect(): void }

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  openedTracks = []
  allowMicrophone = undefined
  vi.stubGlobal('MediaRecorder', FakeRecorder)
  vi.stubGlobal('AudioContext', FakeAudioContext)
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: async () => openStream() } })
})

function createRecorder() {
  const recorder = new AudioRecorder()
  const pieces: string[] = []
  recorder.on('audio-chunk', ({ data }) => pieces.push(new TextDecoder().decode(data)))
  return { recorder, pieces }
}

test('all pieces of a recording are emitted, in their order, before it ends', async () => {
  const { recorder, pieces } = createRecorder()
  expect(recorder.config.mimeType).toBe('audio/mp4')
  expect(recorder.createAudioLevelMonitor()).toBeNull()
  expect(await recorder.stopRecording()).toBeNull()

  await recorder.startRecording()
  // The second call must not open another microphone: the last expectation finds exactly one
  // track.
  await recorder.startRecording()
  // 'large' is readable after 20 ms and 'small' after 1 ms, but 'large' must still be emitted
  // first.
  FakeRecorder.current.hear('large', 20)
  FakeRecorder.current.hear('small', 1)
  const file = await recorder.stopRecording()
  expect(pieces).toEqual(['large', 'small', 'last'])
  expect(file?.size).toBe('largesmalllast'.length)
  expect(openedTracks).toEqual([expect.objectContaining({ stopped: true })])
})

test('a cancelled recording emits nothing more and closes the microphone', async () => {
  const { recorder, pieces } = createRecorder()
  await recorder.startRecording()
  FakeRecorder.current.hear('secret', 5)
  recorder.cancelRecording()
  // Waits longer than the 5 ms that the pieces need, otherwise the list would be empty just
  // because nothing was read yet.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(pieces).toEqual([])
  expect(openedTracks[0]?.stopped).toBe(true)
})

test('sound is streamed only while there is a connection, and its level is measured', async () => {
  const streamer = new WakeWordStreamer()
  const socket = { connected: false, emit: vi.fn() }
  streamer.setSocket(socket as never)
  const levels: number[] = []
  streamer.on('level-change', (level) => levels.push(level))
  await streamer.start()
  const hear = (loudness: number) =>
    processor.onaudioprocess?.({
      inputBuffer: { getChannelData: () => new Float32Array(4096).fill(loudness) },
    })
  // There is no connection yet, so the level 0 is reported but no sound is sent. The start event
  // was dropped for the same reason and is missing from the expected calls.
  hear(0)
  socket.connected = true
  hear(0.3)
  await streamer.stop()
  // A constant 0.3 has the loudness 0.3, and 0.3 * 5 = 1.5 is limited to 1. The last 0 comes from
  // `stop`.
  expect(levels).toEqual([0, 1, 0])
  expect(socket.emit.mock.calls.map(([event]) => event)).toEqual([
    'agent:wakeword:audio',
    'agent:wakeword:stop',
  ])
  // 4096 samples of 2 bytes each.
  expect((socket.emit.mock.calls[0]![1] as ArrayBuffer).byteLength).toBe(8192)
})

test('an unplugged microphone is reported as an error, and the streamer is no longer active', async () => {
  const streamer = new WakeWordStreamer()
  const failed = new Promise((resolve) => streamer.on('error', resolve))
  await streamer.start()
  // `start` has put its handler on the track. The error is emitted only after `stop` has finished,
  // so `active` is already false when `failed` resolves.
  openedTracks[0]!.onended?.()
  expect(await failed).toBeTruthy()
  expect(streamer.active).toBe(false)
})

test('if the user switches it off before the browser allows the microphone, the microphone is closed again', async () => {
  // The request stays open until the test calls `allowMicrophone`, and the track is created only
  // then.
  navigator.mediaDevices.getUserMedia = () =>
    new Promise((resolve) => (allowMicrophone = () => resolve(openStream() as never)))
  const streamer = new WakeWordStreamer()
  const starting = streamer.start()
  // No microphone is stored yet, so `stop` only clears the request. `start` notices this when the
  // stream arrives, and closes it.
  await streamer.stop()
  allowMicrophone!()
  await starting
  expect([streamer.active, openedTracks[0]?.stopped]).toEqual([false, true])
})

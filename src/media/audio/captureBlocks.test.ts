/*
 * Checks how microphone blocks are passed on and when the microphone is released, with a
 * permission prompt that each test answers through `grantPermission`. The shared `track` stands
 * for the microphone: calling its `onended` simulates the loss, and its `stop` shows the release.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { captureBlocks } from './captureBlocks'

const track = { stop: vi.fn(), onended: () => {} }
let grantPermission: () => void
let processor: { onaudioprocess: ((event: object) => void) | null; connect: () => void }

class FakeAudioContext {
  state = 'running'
  createMediaStreamSource = () => ({ connect() {} })
  createScriptProcessor = () => (processor = { onaudioprocess: null, connect() {} })
  close = async () => {}
}

beforeEach(() => {
  track.stop.mockClear()
  vi.stubGlobal('AudioContext', FakeAudioContext)
  const permission = new Promise(
    (resolve) => (grantPermission = () => resolve({ getTracks: () => [track] })),
  )
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: () => permission } })
})

test('blocks are delivered until the microphone is lost', async () => {
  const onBlock = vi.fn()
  const onLost = vi.fn()
  const { opened } = captureBlocks(onBlock, onLost)
  grantPermission()
  await opened
  // Keep the handler, because closing removes it from the processor. Calling it later imitates a
  // block that arrives after the loss.
  const processAudio = processor.onaudioprocess!
  const silentEvent = { inputBuffer: { getChannelData: () => new Float32Array(4096) } }
  processAudio(silentEvent)
  // 4096 samples of 2 bytes each make 8192 bytes.
  expect(onBlock.mock.calls).toEqual([[new ArrayBuffer(8192)]])
  track.onended()
  processAudio(silentEvent)
  await vi.waitFor(() => expect(onLost).toHaveBeenCalledOnce())
  expect([onBlock.mock.calls.length, track.stop.mock.calls.length]).toEqual([1, 1])
})

test('if closed while the browser asks for permission, it releases the microphone as soon as it is open', async () => {
  const { opened, close } = captureBlocks(() => {})
  // There is nothing to stop yet, so this only marks the capture as closed. `open` sees the mark
  // once permission is granted.
  await close()
  grantPermission()
  expect(await opened).toBeNull()
  expect(track.stop).toHaveBeenCalledOnce()
})

/*
 * Checks which type `useClipRecorder` passes to `MediaRecorder`, using a fake recorder and
 * microphone. Without WebM support the type must be undefined, which leaves the choice of format
 * to the browser.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useClipRecorder } from './useClipRecorder'

afterEach(() => vi.unstubAllGlobals())

test.each([
  [true, 'audio/webm'],
  [false, undefined],
])('if support for WebM is %s, the recorder gets the type %s', async (isSupported, mimeType) => {
  const asked = vi.fn()
  class Recorder {
    static isTypeSupported = () => isSupported
    constructor(_: MediaStream, options: MediaRecorderOptions) {
      asked(options.mimeType)
    }
    start() {}
  }
  vi.stubGlobal('MediaRecorder', Recorder)
  const getUserMedia = async () => ({ getTracks: () => [] })
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  const scope = effectScope()
  await scope.run(useClipRecorder)!.start()
  // This also calls `recording.stop`. The fake has no `state`, so its missing `stop` method isn't
  // called.
  scope.stop()
  expect(asked).toHaveBeenCalledExactlyOnceWith(mimeType)
})

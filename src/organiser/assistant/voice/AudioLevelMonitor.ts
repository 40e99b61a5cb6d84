/*
 * Feeds a microphone stream into an analyser and reports the average of its frequency bins. The
 * analyser isn't connected to an output, so the microphone isn't heard. `destroy` ends the
 * measuring and closes the audio context, but leaves the stream to its owner.
 */
import { openAudioContext } from '@/media/audio/context'

/** Measures the loudness of an open microphone, from 0 to 100, once for each animation frame. */
export class AudioLevelMonitor {
  private readonly context = openAudioContext()
  private readonly analyser = this.context.createAnalyser()
  private readonly source: MediaStreamAudioSourceNode
  private readonly loudness: Uint8Array<ArrayBuffer>
  private frame: number | undefined

  constructor(stream: MediaStream) {
    this.analyser.fftSize = 256
    // An `fftSize` of 256 gives 128 bins; the array is reused for each reading.
    this.loudness = new Uint8Array(this.analyser.frequencyBinCount)
    this.source = this.context.createMediaStreamSource(stream)
    this.source.connect(this.analyser)
  }

  getLevel(): number {
    this.analyser.getByteFrequencyData(this.loudness)
    const sum = this.loudness.reduce((total, level) => total + level, 0)
    // Each bin is a byte: an average of 51 gives 51 / 255 = 20.
    return Math.round((sum / this.loudness.length / 255) * 100)
  }

  startMonitoring(onLevel: (level: number) => void): void {
    // Ends an earlier loop, so that two never run side by side.
    this.stopMonitoring()
    const measure = () => {
      onLevel(this.getLevel())
      this.frame = requestAnimationFrame(measure)
    }
    measure()
  }

  stopMonitoring(): void {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    this.frame = undefined
  }

  destroy(): void {
    this.stopMonitoring()
    this.source.disconnect()
    void this.context.close().catch(() => {})
  }
}

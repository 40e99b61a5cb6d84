import type { PcmMicrophone } from '@/media/audio/microphone'

/** Speech is much quieter than the maximum level. This factor makes it fill the meter. */
const LEVEL_GAIN = 5

/**
 * Calls `show` in each animation frame with the level of the microphone, from 0 to 1. The returned
 * function stops the measurement.
 */
export function trackInputLevel(
  { context, stream }: PcmMicrophone,
  show: (level: number) => void,
): () => void {
  const analyser = context.createAnalyser()
  analyser.fftSize = 256
  context.createMediaStreamSource(stream).connect(analyser)
  const samples = new Uint8Array(analyser.frequencyBinCount)

  let frame = requestAnimationFrame(function measure() {
    analyser.getByteTimeDomainData(samples)
    const squares = samples.reduce((sum, sample) => sum + ((sample - 128) / 128) ** 2, 0)
    show(Math.min(1, LEVEL_GAIN * Math.sqrt(squares / samples.length)))
    frame = requestAnimationFrame(measure)
  })
  return () => {
    cancelAnimationFrame(frame)
    show(0)
  }
}

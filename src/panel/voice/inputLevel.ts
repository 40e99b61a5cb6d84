import type { PcmMicrophone } from '@/media/audio/microphone'

/** Speech is far from full loudness: so much more, and it fills the meter. */
const LEVEL_GAIN = 5

/** Tells once a frame how loud a microphone is, from 0 to 1, until the returned function is called. */
export function followInputLevel(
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

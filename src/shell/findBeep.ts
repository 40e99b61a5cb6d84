const VOLUME = 0.5

/** Three tones of 200 ms, loud enough to find a phone between the cushions. */
export function playFindBeep(): void {
  try {
    const audio = new AudioContext()
    const tone = audio.createOscillator()
    const volume = audio.createGain()
    const start = audio.currentTime
    tone.frequency.value = 880
    volume.gain.setValueAtTime(VOLUME, start)
    for (const [index, level] of [0, VOLUME, 0, VOLUME].entries()) {
      volume.gain.setValueAtTime(level, start + 0.2 * (index + 1))
    }
    tone.connect(volume).connect(audio.destination)
    tone.onended = () => void audio.close()
    tone.start(start)
    tone.stop(start + 1)
  } catch {
    // A phone without sound still has reported where it is.
  }
}

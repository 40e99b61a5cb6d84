import { getAlarmAudioContext } from '@/automation/timekeeping/alarmPlayer'
import { beginAudioUse } from '@/media/audio/safari'

const VOLUME = 0.5
/**
 * If the browser starts the sound later than this, drop it. Browsers block sound until the user
 * touches the page, and by then the phone has been found.
 */
const TOO_LATE_MS = 5000

/** Plays three loud tones of 200 ms, so that the user can find their phone. */
export async function playFindBeep(): Promise<void> {
  const endUse = beginAudioUse('alarm')
  try {
    const asked = Date.now()
    const audio = getAlarmAudioContext()
    await audio.resume()
    if (Date.now() - asked > TOO_LATE_MS) return endUse()
    const tone = audio.createOscillator()
    const volume = audio.createGain()
    const start = audio.currentTime
    tone.frequency.value = 880
    volume.gain.setValueAtTime(VOLUME, start)
    for (const [index, level] of [0, VOLUME, 0, VOLUME].entries()) {
      volume.gain.setValueAtTime(level, start + 0.2 * (index + 1))
    }
    tone.connect(volume).connect(audio.destination)
    tone.onended = () => {
      volume.disconnect()
      endUse()
    }
    tone.start(start)
    tone.stop(start + 1)
  } catch {
    // If the phone can't play sound, it has at least reported its position.
    endUse()
  }
}

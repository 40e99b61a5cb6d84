import { getAlarmAudioContext } from '@/automation/timekeeping/alarmPlayer'
import { beginAudioUse } from '@/media/audio/safari'

const VOLUME = 0.5
/**
 * If the browser starts the sound later than this, drop it. Browsers block sound until the user
 * touches the page, and by then the phone has been found.
 */
const MAX_DELAY_MS = 5000

/** Plays three loud tones of 200 ms, so that the user can find their phone. */
export async function playFindBeep(): Promise<void> {
  const endAudioUse = beginAudioUse('alarm')
  try {
    const requestedAt = Date.now()
    const audioContext = getAlarmAudioContext()
    await audioContext.resume()
    if (Date.now() - requestedAt > MAX_DELAY_MS) return endAudioUse()
    const tone = audioContext.createOscillator()
    const gainNode = audioContext.createGain()
    const start = audioContext.currentTime
    tone.frequency.value = 880
    gainNode.gain.setValueAtTime(VOLUME, start)
    for (const [index, level] of [0, VOLUME, 0, VOLUME].entries()) {
      gainNode.gain.setValueAtTime(level, start + 0.2 * (index + 1))
    }
    tone.connect(gainNode).connect(audioContext.destination)
    tone.onended = () => {
      gainNode.disconnect()
      endAudioUse()
    }
    tone.start(start)
    tone.stop(start + 1)
  } catch {
    // Ignore that the phone can't play sound: it has already sent its position to the hub.
    endAudioUse()
  }
}

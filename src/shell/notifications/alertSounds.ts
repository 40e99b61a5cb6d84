import { getAlarmAudioContext } from '@/automation/timekeeping/alarmPlayer'
import { isNativeApp } from '@/core/runtimeConfig'
import { getAudioVolume } from '@/media/audio/audioQueue'
import { canSpeak, speak as say } from '@/media/audio/speech'

/**
 * If the browser starts a beep later than this, drop it: browsers block sound until the user
 * touches the page, and by then a beep would mean nothing.
 */
const TOO_LATE_MS = 2000

const beeps = {
  critical: { frequency: 880, gain: 0.3, starts: [0, 0.2], length: 0.15 },
  warning: { frequency: 660, gain: 0.2, starts: [0], length: 0.12 },
}

/**
 * Critical notifications are always played at full volume. All others use the volume that is set on
 * this device.
 */
const loudness = (level: unknown) => (level === 'critical' ? 1 : getAudioVolume())

export const isUrgent = (level: unknown): level is keyof typeof beeps =>
  level === 'critical' || level === 'warning'

/** Plays the beep of a notification. The phone app has notification sounds of its own. */
export async function beep(level: keyof typeof beeps): Promise<void> {
  if (isNativeApp()) return
  const { frequency, gain, starts, length } = beeps[level]
  try {
    const asked = Date.now()
    const context = getAlarmAudioContext()
    await context.resume()
    if (Date.now() - asked > TOO_LATE_MS) return
    for (const start of starts) {
      const volume = context.createGain()
      volume.gain.value = gain * loudness(level)
      volume.connect(context.destination)
      const tone = context.createOscillator()
      tone.frequency.value = frequency
      tone.connect(volume)
      tone.onended = () => volume.disconnect()
      tone.start(context.currentTime + start)
      tone.stop(context.currentTime + start + length)
    }
  } catch {
    // Without sound, the toast is still shown.
  }
}

export function speak(text: string, level: unknown): void {
  if (!canSpeak()) {
    console.warn('[NotificationToast] SpeechSynthesis API not available')
    return
  }
  const volume = loudness(level)
  // Even a silent text would interrupt the one that is being read aloud.
  if (volume === 0) return
  if (level === 'critical') void say(text, volume, 1.2)
  else void say(text, 0.8 * volume)
}

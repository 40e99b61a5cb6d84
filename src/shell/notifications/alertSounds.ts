import { getAlarmAudioContext } from '@/automation/timekeeping/alarmPlayer'
import { isNativeApp } from '@/core/runtimeConfig'
import { getAudioVolume } from '@/media/audio/audioQueue'
import { canSpeak, speak as say } from '@/media/audio/speech'

/**
 * If the browser starts a beep later than this, drop it. Browsers block sound until the user
 * touches the page, and by then the notification may be hours old.
 */
const MAX_DELAY_MS = 2000

const beeps = {
  critical: { frequency: 880, gain: 0.3, starts: [0, 0.2], length: 0.15 },
  warning: { frequency: 660, gain: 0.2, starts: [0], length: 0.12 },
}

/**
 * Critical notifications are always played at full volume. All others use the volume that is set on
 * this device.
 */
const volumeFor = (level: unknown) => (level === 'critical' ? 1 : getAudioVolume())

export const isUrgent = (level: unknown): level is keyof typeof beeps =>
  level === 'critical' || level === 'warning'

/**
 * Plays the beep of a notification. Does nothing in the phone app, which has notification sounds of
 * its own.
 */
export async function beep(level: keyof typeof beeps): Promise<void> {
  if (isNativeApp()) return
  const { frequency, gain, starts, length } = beeps[level]
  try {
    const requestedAt = Date.now()
    const audioContext = getAlarmAudioContext()
    await audioContext.resume()
    if (Date.now() - requestedAt > MAX_DELAY_MS) return
    for (const start of starts) {
      const gainNode = audioContext.createGain()
      gainNode.gain.value = gain * volumeFor(level)
      gainNode.connect(audioContext.destination)
      const tone = audioContext.createOscillator()
      tone.frequency.value = frequency
      tone.connect(gainNode)
      tone.onended = () => gainNode.disconnect()
      tone.start(audioContext.currentTime + start)
      tone.stop(audioContext.currentTime + start + length)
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
  const volume = volumeFor(level)
  // Don't read the text without sound, because it would interrupt another one that is being read
  // aloud.
  if (volume === 0) return
  if (level === 'critical') void say(text, volume, 1.2)
  else void say(text, 0.8 * volume)
}

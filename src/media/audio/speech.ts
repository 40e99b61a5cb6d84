import { nativePlugin } from '@/core/shells'
import { unlockByTouch } from './safari'

const VOICE = { lang: 'en-US', rate: 1 }

// Unlock the voice at only one event of a touch: WebKit on Linux freezes at the next text after two
// empty ones.
unlockByTouch(() => window.speechSynthesis.speak(new SpeechSynthesisUtterance('')), ['click'])

export const canSpeak = () => 'speechSynthesis' in window || nativePlugin('TextToSpeech') !== null

/**
 * Speaks a text with the native app's voice, or with the browser's voice if there is no native app.
 * A text that is still being spoken is interrupted. `volume` is from 0 to 1.
 */
export async function speak(text: string, volume: number, pitch = 1) {
  stopSpeaking()
  const native = nativePlugin('TextToSpeech')
  try {
    if (!native) throw new Error('No native speech plugin')
    await native.speak({ text, ...VOICE, pitch, volume })
  } catch {
    if (!('speechSynthesis' in window)) return
    const speech = new SpeechSynthesisUtterance(text)
    window.speechSynthesis.speak(Object.assign(speech, VOICE, { pitch, volume }))
  }
}

export function stopSpeaking() {
  nativePlugin('TextToSpeech')
    ?.stop()
    .catch(() => {})
  if ('speechSynthesis' in window) window.speechSynthesis.cancel()
}

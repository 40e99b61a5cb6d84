/*
 * Reads a text aloud with the native plugin, or with the browser if that plugin is missing or
 * fails. Each new text first silences the one before.
 */
import { nativePlugin } from '@/core/shells'

const VOICE = { lang: 'en-US', rate: 1, pitch: 1 }

/** With the tablet's own voice, else with the browser's. `volume` is from 0 to 1. */
export async function speak(text: string, volume: number) {
  silence()
  const native = nativePlugin('TextToSpeech')
  try {
    // Leads into the `catch` below, so a missing plugin and a failing one share the same fallback.
    if (!native) throw new Error('No voice of its own')
    await native.speak({ text, ...VOICE, volume })
  } catch {
    if (!('speechSynthesis' in window)) return
    const speech = Object.assign(new SpeechSynthesisUtterance(text), VOICE, { volume })
    window.speechSynthesis.cancel()
    window.speechSynthesis.speak(speech)
  }
}

export function silence() {
  nativePlugin('TextToSpeech')
    ?.stop()
    .catch(() => {})
  if ('speechSynthesis' in window) window.speechSynthesis.cancel()
}

import { useEventListener } from '@vueuse/core'

/*
 * Special cases for sound in Safari. All browsers on an iPhone or iPad need them, because they are
 * built on Safari's engine.
 */

// `navigator` is missing in the stores' unit tests, which run in Node.
const isSafari = () => /^Apple/.test(globalThis.navigator?.vendor)

/** True on an iPhone or iPad, where a video that plays with sound pauses all other videos. */
export const playsOneVideoWithSound = () => isSafari() && navigator.maxTouchPoints > 0

/**
 * Safari lets an audio context, a player or a voice start by itself only after a touch has started
 * it once. So `unlock` is called at the next touch, and should start it. It is never called in
 * other browsers, because there any touch allows all sounds of the page.
 */
export function unlockByTouch(unlock: () => unknown) {
  if (!isSafari()) return
  const run = async () => {
    try {
      await unlock()
    } catch {
      // Ignore the error. When the sound is needed, it only has to wait for the user's next touch.
    }
  }
  // Some versions don't accept `pointerup` as a touch.
  useEventListener(window, ['pointerup', 'click'], run, { capture: true, once: true })
}

type AudioUse = 'alarm' | 'microphone'
const audioUses = new Set<{ use: AudioUse }>()

/**
 * Tells Safari what the page uses sound for, and returns a function that ends this use. A muted
 * iPhone plays an alarm only if the type of the page's audio session is "playback". But that type
 * would cut off an open microphone, so while there is one, the type stays "auto".
 */
export function beginAudioUse(use: AudioUse): () => void {
  const entry = { use }
  audioUses.add(entry)
  setSessionType()
  return () => {
    audioUses.delete(entry)
    setSessionType()
  }
}

function setSessionType() {
  const { audioSession } = navigator as { audioSession?: { type: 'auto' | 'playback' } }
  if (!audioSession) return
  const uses = [...audioUses].map(({ use }) => use)
  const isAlarmAlone = uses.includes('alarm') && !uses.includes('microphone')
  audioSession.type = isAlarmAlone ? 'playback' : 'auto'
}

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
 * Calls `unlock` at the user's next touch, in Safari only. Safari blocks an audio context, a player
 * or a voice until it was started once during a touch, so `unlock` should start it. In other
 * browsers, any touch allows all sounds of the page.
 */
export function unlockByTouch(
  unlock: () => unknown,
  // Listen for `click` too, because some versions of Safari don't accept `pointerup` as a touch.
  eventNames = ['pointerup', 'click'],
) {
  if (!isSafari()) return
  const run = async () => {
    try {
      await unlock()
    } catch {
      // Ignore the error. Its only effect is that the sound, when it is needed, has to wait for
      // another touch.
    }
  }
  useEventListener(window, eventNames, run, { capture: true, once: true })
}

type AudioUse = 'alarm' | 'microphone'
const audioUses = new Set<{ use: AudioUse }>()

/**
 * Tells Safari what the page uses sound for, and returns a function that ends this use. A muted
 * iPhone plays an alarm only if the type of the page's audio session is "playback". But that type
 * would cut off an open microphone, so the type stays "auto" while a microphone is open.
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

import { useEventListener } from '@vueuse/core'

/* Special cases for sound in Safari, and so in every browser on an iPhone or iPad. */

// `navigator` is missing in the stores' unit tests, which run in Node.
const isSafari = () => /^Apple/.test(globalThis.navigator?.vendor)

/** True on an iPhone or iPad: there a video with sound pauses all others. */
export const playsOneVideoWithSound = () => isSafari() && navigator.maxTouchPoints > 0

/**
 * Safari lets an audio context, a player or a voice start by itself only after a touch has started it
 * once. `unlock` does that within the next touch. It is never called in other browsers, because there
 * any touch allows all sounds of the page.
 */
export function unlockByTouch(unlock: () => unknown) {
  if (!isSafari()) return
  const run = async () => {
    try {
      await unlock()
    } catch {
      // Ignore it: the sound then starts with the next touch after it was requested.
    }
  }
  // Some versions don't accept `pointerup` as a touch.
  useEventListener(window, ['pointerup', 'click'], run, { capture: true, once: true })
}

type AudioUse = 'alarm' | 'microphone'
const audioUses = new Set<{ use: AudioUse }>()

/**
 * Has an alarm sound on a muted iPhone, too: as long as it rings, the page's audio session is of the
 * type "playback". While a microphone is open the type stays "auto", because "playback" would cut the
 * microphone off. Returns the function that ends this use.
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

import { computed, shallowReactive } from 'vue'

type SetOnHold = (isOnHold: boolean) => void

const talks = shallowReactive<SetOnHold[]>([])

export const countTalks = () => talks.length

/**
 * True while the user is in a call or makes a live announcement on this device. Meanwhile music is
 * muted, and a wall panel stays awake.
 */
export const isTalking = computed(() => talks.length > 0)

/**
 * Registers a new call or live announcement, and puts earlier calls on hold. Otherwise a visitor at
 * the door could overhear another call.
 * `setOnHold` is called with true when a later call begins, and with false when that call is over.
 * The returned function ends this call.
 */
export function startTalk(setOnHold: SetOnHold): () => void {
  const previousTalk = talks.at(-1)
  talks.push(setOnHold)
  // Call `previousTalk` only after `push`. A live announcement can't be put on hold: it ends and
  // removes itself from `talks`. If the announcement were still the last entry, its removal would
  // resume the call before it.
  previousTalk?.(true)
  return () => {
    const index = talks.indexOf(setOnHold)
    if (index < 0) return
    talks.splice(index, 1)
    if (index === talks.length) talks.at(-1)?.(false)
  }
}

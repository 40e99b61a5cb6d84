import { computed, shallowReactive } from 'vue'

type Hold = (isHeld: boolean) => void

const talks = shallowReactive<Hold[]>([])

export const countTalks = () => talks.length

/**
 * True while the user is in a call or makes a live announcement on this device. Meanwhile music is
 * muted, and a wall panel stays awake.
 */
export const isTalking = computed(() => talks.length > 0)

/**
 * Lets a new call speak and listen, and puts the calls before it on hold. So a visitor at the door
 * doesn't overhear another call.
 * `hold` is called with true when a later call begins, and with false when that call is over.
 * The returned function ends this call.
 */
export function startTalk(hold: Hold): () => void {
  const before = talks.at(-1)
  talks.push(hold)
  // Call this only after `push`. A live announcement doesn't wait on hold but ends, which removes
  // it from `talks`. If it were the last entry then, its removal would resume the call before it.
  before?.(true)
  return () => {
    const index = talks.indexOf(hold)
    if (index < 0) return
    talks.splice(index, 1)
    if (index === talks.length) talks.at(-1)?.(false)
  }
}

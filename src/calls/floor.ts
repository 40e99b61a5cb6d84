import { computed, shallowReactive } from 'vue'

type Hold = (isHeld: boolean) => void

const talks = shallowReactive<Hold[]>([])

export const countTalks = () => talks.length

/** Somebody talks through this device: it keeps quiet, and stays awake. */
export const isTalking = computed(() => talks.length > 0)

/**
 * Whoever answers the door during a call is not to be overheard by it: the talk that began last has
 * the floor, and those before it are held, neither heard nor hearing, until it is over. Answers what
 * ends this one.
 */
export function takeFloor(hold: Hold): () => void {
  const before = talks.at(-1)
  talks.push(hold)
  // Last, since it may rather end than wait.
  before?.(true)
  return () => {
    const index = talks.indexOf(hold)
    if (index < 0) return
    talks.splice(index, 1)
    if (index === talks.length) talks.at(-1)?.(false)
  }
}

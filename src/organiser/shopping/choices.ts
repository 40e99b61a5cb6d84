import { shallowReactive } from 'vue'

/**
 * Values that the user has changed and the hub hasn't saved yet, such as ticks. `chosen` holds them
 * by the record's id, so that they are shown at once. If a value changes again during its request,
 * the latest one is sent after it.
 */
export function choices<T>(
  /**
   * Saves a value; `before` is the one that it replaces. Returns the value that the hub has then.
   */
  send: (id: string, value: T, before: T) => Promise<T>,
) {
  const chosen = shallowReactive(new Map<string, T>())

  /** `taken` is called after each successful request, with the value that the hub has then. */
  async function choose(id: string, value: T, before: T, taken: (value: T) => void) {
    const isUnderWay = chosen.has(id)
    chosen.set(id, value)
    if (isUnderWay) return
    try {
      for (let held = before, next = value; next !== held; next = chosen.get(id) as T) {
        taken(await send(id, next, held))
        held = next
      }
    } finally {
      chosen.delete(id)
    }
  }

  return { chosen, choose }
}

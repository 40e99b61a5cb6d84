import { shallowReactive } from 'vue'

/**
 * Values that the user has changed and the hub hasn't saved yet, such as ticks. `pending` holds
 * them by the record's id, so that they are shown at once. If a value changes again during its
 * request, the latest one is sent after it.
 */
export function createPendingValues<T>(
  /** Saves a value; `before` is the old one. Returns the value that the hub has after that. */
  send: (id: string, value: T, before: T) => Promise<T>,
) {
  const pending = shallowReactive(new Map<string, T>())

  /** `onSaved` is called after each successful request, with the value that the hub has then. */
  async function change(id: string, value: T, before: T, onSaved: (value: T) => void) {
    const isUnderWay = pending.has(id)
    pending.set(id, value)
    if (isUnderWay) return
    try {
      for (let hubValue = before, next = value; next !== hubValue; next = pending.get(id) as T) {
        onSaved(await send(id, next, hubValue))
        hubValue = next
      }
    } finally {
      pending.delete(id)
    }
  }

  return { pending, change }
}

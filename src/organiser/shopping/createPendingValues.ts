import { shallowReactive } from 'vue'

/**
 * Sends values that the user has changed, such as ticks, to the hub. Until a value is saved,
 * `pending` holds it by the record's id, so that it can be shown at once. If the user changes a
 * value again during its request, the latest value is sent afterwards.
 */
export function createPendingValues<T>(
  /**
   * Saves a value. `before` is the value before the change. Returns the value that the hub has now.
   */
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

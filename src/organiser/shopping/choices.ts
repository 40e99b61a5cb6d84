import { shallowReactive } from 'vue'

/**
 * What people have just chosen for records, such as a tick: it shows at once, and stays `chosen`
 * until the hub has it or refuses it. However quickly taps follow each other, the last one holds.
 */
export function choices<T>(
  /** Hears also what the value was chosen over, and answers what the hub holds then. */
  send: (id: string, value: T, before: T) => Promise<T>,
) {
  const chosen = shallowReactive(new Map<string, T>())

  /** `taken` hears what the hub holds after each value that it has accepted. */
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

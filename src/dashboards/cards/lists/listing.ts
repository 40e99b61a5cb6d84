/** How many of a list a card shows. A number field that was emptied stores none. */
export function limitOf(stored: unknown, usual: number): number {
  const limit = Math.floor(Number(stored))
  return limit > 0 ? limit : usual
}

/** Ids that a card's settings hold, or none. */
export const idsOf = (stored: unknown): string[] =>
  Array.isArray(stored) ? stored.map(String) : []

/** Whether a name contains what somebody typed; of several words between commas one is enough. */
export function matches(typed: string, ...names: unknown[]): boolean {
  const words = typed
    .toLowerCase()
    .split(',')
    .map((word) => word.trim())
    .filter(Boolean)
  const texts = names.map((name) => String(name ?? '').toLowerCase())
  return words.some((word) => texts.some((text) => text.includes(word)))
}

/** Tiles stand in a square rather than in a row. */
export const columnsFor = (count: number, most = 3) => Math.min(most, Math.ceil(Math.sqrt(count)))

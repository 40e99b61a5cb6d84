/**
 * Returns how many items a card shows: the stored number, or `fallback` if the field was left
 * empty.
 */
export function limitOf(stored: unknown, fallback: number): number {
  const limit = Math.floor(Number(stored))
  return limit > 0 ? limit : fallback
}

/** Returns the ids in a card's setting; an empty list if it isn't set. */
export const idsOf = (stored: unknown): string[] =>
  Array.isArray(stored) ? stored.map(String) : []

/**
 * True if one of the names contains one of the terms in `searchText`. The terms are separated by
 * commas.
 */
export function matchesAnyTerm(searchText: string, ...names: unknown[]): boolean {
  const words = searchText
    .toLowerCase()
    .split(',')
    .map((word) => word.trim())
    .filter(Boolean)
  const texts = names.map((name) => String(name ?? '').toLowerCase())
  return words.some((word) => texts.some((text) => text.includes(word)))
}

/** Returns the number of columns in which `count` tiles form a square instead of one long row. */
export const columnsFor = (count: number, max = 3) => Math.min(max, Math.ceil(Math.sqrt(count)))

/**
 * Distributes items to at most `count` columns. Their order is kept, and the longest column is as
 * short as possible.
 */
export function distributeToColumns<T>(
  items: readonly T[],
  count: number,
  heightOf: (item: T) => number,
): T[][] {
  const heights = items.map(heightOf)
  let limit = Math.max(0, ...heights)
  for (;;) {
    const columns: T[][] = []
    let columnHeight = Infinity
    for (const [index, item] of items.entries()) {
      columnHeight += heights[index]!
      if (columnHeight > limit) {
        columns.push([])
        columnHeight = heights[index]!
      }
      columns.at(-1)!.push(item)
    }
    if (columns.length <= Math.max(1, count)) return columns
    limit++
  }
}

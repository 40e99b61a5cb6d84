/**
 * Formats a byte count in steps of 1024, so 1536 becomes "1.5 KB".
 */
const KB = 1024

export function sizeLabel(bytes: number): string {
  if (bytes < KB) return `${bytes} B`
  if (bytes < KB ** 2) return `${(bytes / KB).toFixed(1)} KB`
  if (bytes < KB ** 3) return `${(bytes / KB ** 2).toFixed(1)} MB`
  return `${(bytes / KB ** 3).toFixed(2)} GB`
}

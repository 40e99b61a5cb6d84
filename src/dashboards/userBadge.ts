/* The badge of another user on a widget that they are editing. */

const palette = [
  '#EF4444',
  '#F59E0B',
  '#10B981',
  '#3B82F6',
  '#8B5CF6',
  '#EC4899',
  '#14B8A6',
  '#F97316',
  '#06B6D4',
  '#84CC16',
]

export function getUserInitials(name: string | null | undefined): string {
  const [first, second] = (name ?? '').trim().split(/\s+/)
  if (!first) return '??'
  return (second ? first.charAt(0) + second.charAt(0) : first.slice(0, 2)).toUpperCase()
}

/** Returns a colour for a user, which is the same on every device. */
export function getUserColor(name: string, id?: string): string {
  let hash = 0
  for (const unit of (id || name).split('')) hash = (hash * 31 + unit.charCodeAt(0)) | 0
  return palette[Math.abs(hash) % palette.length]!
}

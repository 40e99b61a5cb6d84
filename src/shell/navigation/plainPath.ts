/** Returns a path without the hub's prefix: `/h/abc/rooms` becomes `/rooms`. */
export const plainPath = (path: string) => path.replace(/^\/h\/[^/]+(?=\/|$)/, '') || '/'

/** Returns whether a path belongs to a section. */
export function isWithin(path: string, section: string): boolean {
  const plain = plainPath(path)
  const root = plainPath(section)
  return plain === root || plain.startsWith(`${root}/`)
}

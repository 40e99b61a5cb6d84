/** Returns a path without the hub's prefix: `/h/abc/rooms` becomes `/rooms`. */
export const plainPath = (path: string) => path.replace(/^\/h\/[^/]+(?=\/|$)/, '') || '/'

/**
 * True if a path is in a section, with or without the hub's prefix: `/h/abc/rooms/5` is in
 * `/rooms`.
 */
export function isWithin(path: string, section: string): boolean {
  const plain = plainPath(path)
  const root = plainPath(section)
  return plain === root || plain.startsWith(`${root}/`)
}

/** A path without the hub that it may be scoped to: `/h/abc/rooms` is `/rooms`. */
export const plainPath = (path: string) => path.replace(/^\/h\/[^/]+(?=\/|$)/, '') || '/'

/** Whether a path shows a screen of this section. */
export function isWithin(path: string, section: string): boolean {
  const plain = plainPath(path)
  const root = plainPath(section)
  return plain === root || plain.startsWith(`${root}/`)
}

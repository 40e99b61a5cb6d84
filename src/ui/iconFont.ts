import allUrl from '@material-symbols/font-400/material-symbols-rounded.woff2'
import { shallowRef } from 'vue'
import ownUrl, { names } from 'virtual:program-icons'

const family = 'Material Symbols Rounded'
const retryDelay = 5_000

const ownNames = new Set(names.split(' '))

/** The icons that the program names itself, until a home's records name others. */
const font = shallowRef<FontFace | null>(null)
const asked = new Set<string>()

let canvas: CanvasRenderingContext2D | null = null
const measured = new Map<string, boolean>()

export const loadIconFont = () => load(ownUrl)

/**
 * Loaded by hand, not by a style sheet: a browser never tries a failed @font-face again, and a wall
 * tablet that started during a network fault would stay without icons until somebody reloads it.
 */
async function load(url: string) {
  if (asked.has(url) || typeof FontFace === 'undefined') return
  asked.add(url)
  for (;;) {
    try {
      const loaded = await new FontFace(family, `url("${url}")`).load()
      document.fonts.add(loaded)
      if (font.value) document.fonts.delete(font.value)
      measured.clear()
      font.value = loaded
      document.documentElement.dataset.icons = 'ready'
      return
    } catch {
      await new Promise((resolve) => setTimeout(resolve, retryDelay))
    }
  }
}

/** The icon of this name, or the one that stands in for it. */
export const iconOr = (name: string | null | undefined, fallback: string) =>
  name && hasIcon(name) ? name : fallback

/**
 * The font itself knows which names it has beyond the program's own: such a one is drawn one em wide,
 * any other text as wide as its letters. That spares the bundle a list of thousands.
 */
export function hasIcon(name: string) {
  if (!/^\w{2,}$/.test(name)) return false
  if (ownNames.has(name)) return true
  if (!font.value) return true
  let known = measured.get(name)
  if (known === undefined) {
    canvas ??= document.createElement('canvas').getContext('2d')
    if (!canvas) return true
    canvas.font = `100px "${family}"`
    known = Math.abs(canvas.measureText(name).width - 100) < 1
    measured.set(name, known)
    if (!known) void load(allUrl)
  }
  return known
}

import allUrl from '@material-symbols/font-400/material-symbols-rounded.woff2'
import { shallowRef } from 'vue'
import ownUrl, { names } from 'virtual:program-icons'

const family = 'Material Symbols Rounded'
const retryDelay = 5_000

const bundledNames = new Set(names.split(' '))

/**
 * The icon font in use. At first this is a small font with only the icons that the code names. The
 * full font replaces it when `hasIcon` is called with another name, for example for an icon that
 * the user has chosen for a room.
 */
const font = shallowRef<FontFace | null>(null)
const requestedUrls = new Set<string>()

let canvas: CanvasRenderingContext2D | null = null
const measuredNames = new Map<string, boolean>()

export const loadIconFont = () => loadFont(ownUrl)

/**
 * Loads the font, and tries again until that succeeds. A style sheet couldn't do this, because
 * browsers never retry a failed `@font-face`. A wall panel that started during a network fault
 * would have no icons until somebody reloads the page.
 */
async function loadFont(url: string) {
  if (requestedUrls.has(url) || typeof FontFace === 'undefined') return
  requestedUrls.add(url)
  for (;;) {
    try {
      const loadedFont = await new FontFace(family, `url("${url}")`).load()
      document.fonts.add(loadedFont)
      if (font.value) document.fonts.delete(font.value)
      measuredNames.clear()
      font.value = loadedFont
      document.documentElement.dataset.icons = 'ready'
      return
    } catch {
      await new Promise((resolve) => setTimeout(resolve, retryDelay))
    }
  }
}

/** Returns `name` if there is an icon of this name, otherwise `fallback`. */
export const iconOrFallback = (name: string | null | undefined, fallback: string) =>
  name && hasIcon(name) ? name : fallback

/**
 * Returns whether there is an icon of this name. For names that the code doesn't use, the font
 * itself is measured: it draws an icon one em wide, and any other text as wide as its letters. So
 * the bundle needs no list of thousands of names.
 */
export function hasIcon(name: string) {
  if (!/^\w{2,}$/.test(name)) return false
  if (bundledNames.has(name)) return true
  if (!font.value) return true
  let isIcon = measuredNames.get(name)
  if (isIcon === undefined) {
    canvas ??= document.createElement('canvas').getContext('2d')
    if (!canvas) return true
    canvas.font = `100px "${family}"`
    isIcon = Math.abs(canvas.measureText(name).width - 100) < 1
    measuredNames.set(name, isIcon)
    if (!isIcon) void loadFont(allUrl)
  }
  return isIcon
}

import fontUrl from '@material-symbols/font-400/material-symbols-rounded.woff2'
import { ref } from 'vue'

const family = 'Material Symbols Rounded'
const retryDelay = 5_000

export const iconFontReady = ref(false)

let started = false
let canvas: CanvasRenderingContext2D | null = null
const measured = new Map<string, boolean>()

/**
 * Loaded by hand, not by a style sheet: a browser never tries a failed @font-face again, and a wall
 * tablet that started during a network fault would stay without icons until somebody reloads it.
 */
export async function loadIconFont() {
  if (started || typeof FontFace === 'undefined') return
  started = true
  while (!iconFontReady.value) {
    try {
      document.fonts.add(await new FontFace(family, `url("${fontUrl}")`).load())
      iconFontReady.value = true
      document.documentElement.classList.add('icons-ready')
    } catch {
      await new Promise((resolve) => setTimeout(resolve, retryDelay))
    }
  }
}

/**
 * The font itself knows its names: one that it has is drawn one em wide, any other text as wide as
 * its letters. That spares the bundle a list of thousands of names.
 */
export function hasIcon(name: string) {
  if (!/^\w{2,}$/.test(name)) return false
  if (!iconFontReady.value) return true
  let known = measured.get(name)
  if (known === undefined) {
    canvas ??= document.createElement('canvas').getContext('2d')
    if (!canvas) return true
    canvas.font = `100px "${family}"`
    known = Math.abs(canvas.measureText(name).width - 100) < 1
    measured.set(name, known)
  }
  return known
}

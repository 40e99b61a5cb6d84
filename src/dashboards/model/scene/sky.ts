import { CanvasTexture, Color, SRGBColorSpace } from 'three'

const HEIGHT = 512

/** Creates the background: a gradient from the sky's colour to the page's background colour. */
export function createSky() {
  const canvas = document.createElement('canvas')
  canvas.width = 1
  canvas.height = HEIGHT
  const context = canvas.getContext('2d')
  const texture = new CanvasTexture(canvas)
  texture.colorSpace = SRGBColorSpace
  const top = new Color('#1a1a2e')
  const bottom = new Color('#111827')

  function draw() {
    if (!context) return
    const gradient = context.createLinearGradient(0, 0, 0, HEIGHT)
    gradient.addColorStop(0, top.getStyle())
    gradient.addColorStop(1, bottom.getStyle())
    context.fillStyle = gradient
    context.fillRect(0, 0, 1, HEIGHT)
    texture.needsUpdate = true
  }

  function setTop(color: Color) {
    top.copy(color)
    draw()
  }

  /** Reads the page's background colour again, because the theme may have changed. */
  function refreshBottom() {
    const root = document.documentElement
    const name = root.classList.contains('dark') ? '--gray-950' : '--gray-100'
    const gray = getComputedStyle(root).getPropertyValue(name).trim()
    if (gray) bottom.setStyle(`rgb(${gray.split(/[\s,]+/).join()})`)
    draw()
  }

  return { texture, setTop, refreshBottom }
}

import { createPinia } from 'pinia'
import { createApp, h } from 'vue'
import ImageEditorModal from '@/media/editor/ImageEditorModal.vue'
import { useImageEditor, type ImageEditorOptions } from '@/media/editor/useImageEditor'
import ToastNotifications from '@/shell/ToastNotifications.vue'
import '@/ui/theme.css'

/** The image editor without a page around it, so that tests can open pictures in it. */
const { open } = useImageEditor()

/** Returns a picture whose quarters are red, green, blue and transparent. */
async function quarters(width: number, height: number): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')!
  const paint = (color: string, x: number, y: number) => {
    context.fillStyle = color
    context.fillRect((x * width) / 2, (y * height) / 2, width / 2, height / 2)
  }
  paint('#f00', 0, 0)
  paint('#0f0', 1, 0)
  paint('#00f', 0, 1)
  return new Promise((resolve) => canvas.toBlob((blob) => resolve(blob!)))
}

const letters: Record<string, string> = {
  '100': 'r',
  '010': 'g',
  '001': 'b',
  '111': 'w',
  '000': 'k',
}

/**
 * Samples the picture at 4 × 4 points and returns their colours as letters, row by row. A dot is
 * transparent.
 */
async function colorsOf(picture: Blob): Promise<string> {
  const bitmap = await createImageBitmap(picture)
  const canvas = Object.assign(document.createElement('canvas'), { width: 4, height: 4 })
  const context = canvas.getContext('2d')!
  context.imageSmoothingEnabled = false
  context.drawImage(bitmap, 0, 0, 4, 4)
  const { data } = context.getImageData(0, 0, 4, 4)
  const fields = Array.from({ length: 16 }, (_, field) => {
    const [red, green, blue, alpha] = data.slice(4 * field)
    if (alpha! < 128) return '.'
    return letters[[red, green, blue].map((value) => (value! > 127 ? 1 : 0)).join('')]
  })
  return fields.join('').replace(/.{4}(?=.)/g, '$& ')
}

const editor = {
  async edit(width: number, height: number, options: ImageEditorOptions) {
    const result = await open(await quarters(width, height), options)
    if (!result) return null
    const { blob, ...rest } = result
    return { ...rest, type: blob.type, colors: await colorsOf(blob) }
  },
  open,
}
export type Editor = typeof editor

createApp(() => [h(ImageEditorModal), h(ToastNotifications)])
  .use(createPinia())
  .mount(document.body.appendChild(document.createElement('div')))
Object.assign(window, { editor })

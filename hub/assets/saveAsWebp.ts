import type { Page } from '@playwright/test'
import { writeFileSync } from 'node:fs'

/** Saves an SVG drawing as a WebP picture of the same size. */
export async function saveAsWebp(page: Page, drawing: string, file: URL) {
  const picture = await page.evaluate(encode, Buffer.from(drawing).toString('base64'))
  writeFileSync(file, Buffer.from(picture, 'base64'))
}

/** Runs in the browser's page, so it can't use anything else from this file. */
async function encode(drawing: string) {
  const image = new Image()
  image.src = `data:image/svg+xml;base64,${drawing}`
  await image.decode()
  const canvas = document.createElement('canvas')
  canvas.width = image.width
  canvas.height = image.height
  canvas.getContext('2d')!.drawImage(image, 0, 0)
  return canvas.toDataURL('image/webp', 0.7).split(',')[1]!
}

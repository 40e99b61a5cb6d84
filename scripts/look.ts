import type { Page } from '@playwright/test'
import axe, { type AxeResults } from 'axe-core'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { startHub } from '../hub/server'
import { launchBrowser, signIn } from './browser'
import { ensureBuilt, root } from './prepare.mjs'

/*
 * Takes pictures of pages in light and dark, in the sizes of a phone, a tablet and a desktop:
 *   npm run look -- /devices /dashboard --theme pink
 * Put "out:" before a path to see the page signed out. The output names each picture, and below it
 * the page's accessibility problems: the rule, the number of elements that break it, and the first
 * of these elements.
 */

/** `tablet` is the size of most wall panels. At this size, the menu is open beside the page. */
const sizes = {
  phone: { width: 390, height: 844 },
  tablet: { width: 1024, height: 768 },
  desk: { width: 1680, height: 1050 },
}

const args = process.argv.slice(2)
const themeAt = args.indexOf('--theme')
const color = themeAt < 0 ? 'default' : args.splice(themeAt, 2)[1]!
const pages = args.length > 0 ? args : ['/']
const folder = join(root, 'look')
mkdirSync(folder, { recursive: true })
ensureBuilt()

const hub = await startHub()
const browser = await launchBrowser()
await Promise.all(
  ['light', 'dark'].map(async (mode) => {
    for (const page of pages)
      for (const [size, viewport] of Object.entries(sizes))
        await takePicture(page, size, viewport, mode)
  }),
)
await browser.close()
await hub.stop()

async function takePicture(
  path: string,
  size: string,
  viewport: { width: number; height: number },
  mode: string,
) {
  const signedOut = path.startsWith('out:')
  const context = await browser.newContext({ viewport, reducedMotion: 'reduce' })
  const page = await context.newPage()
  if (!signedOut) await signIn(page, hub)
  await page.addInitScript(
    ([themeMode, themeColor]) => {
      localStorage.setItem('themeMode', themeMode!)
      localStorage.setItem('themeColor', themeColor!)
    },
    [mode, color],
  )
  await page.goto(hub.url + path.replace('out:', ''))
  await page.waitForLoadState('networkidle', { timeout: 20_000 }).catch(() => {})
  await page.waitForTimeout(600)
  const name =
    path
      .replace('out:', '')
      .replace(/[^\w-]+/g, '_')
      .replace(/^_|_$/g, '') || 'start'
  const file = join(folder, [name, size, mode, color].join('-').replace('-default', '') + '.png')
  await page.screenshot({ path: file })
  console.log([file, ...(await accessibilityProblems(page))].join('\n'))
  await context.close()
}

async function accessibilityProblems(page: Page) {
  await page.evaluate(axe.source)
  const { violations } = await page.evaluate<AxeResults>('axe.run()')
  return violations.map(({ id, nodes }) => `  ${id} ${nodes.length} ${nodes[0]!.target.join(' ')}`)
}

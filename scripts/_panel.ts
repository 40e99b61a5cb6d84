/*
 * Takes screenshots of a wall panel in three screen sizes and prints the page's errors and
 * warnings. The first argument is the panel's id, and the others are suffixes of its pages. Each
 * size gets its own browser context, so no stored state passes between them.
 */
import { startHub } from '../hub/server'
import { issueToken } from '../hub/sessions'
import { launchBrowser } from './browser'
import { mkdirSync } from 'node:fs'
mkdirSync('look', { recursive: true })
const hub = await startHub()
const browser = await launchBrowser()
const sizes = {
  tablet: { width: 1280, height: 800 },
  phone: { width: 390, height: 844 },
  wall: { width: 1024, height: 600 },
} as const
const [id = 'hall-panel', ...pages] = process.argv.slice(2)
for (const [name, viewport] of Object.entries(sizes)) {
  const context = await browser.newContext({ viewport, hasTouch: true })
  const page = await context.newPage()
  page.on('console', (m) => {
    if (m.type() === 'error' || m.type() === 'warning') console.log(name, m.text().slice(0, 300))
  })
  page.on('pageerror', (e) => console.log('PAGEERROR', e.message))
  // Runs before the page's own scripts on each navigation, so the token and panel id are already
  // stored when the client starts.
  await page.addInitScript(
    ([t, i]) => {
      localStorage.setItem('touch_device_token', t!)
      localStorage.setItem('touch_panel_mode', 'true')
      localStorage.setItem('touch_panel_id', i!)
    },
    [issueToken('panel', id), id],
  )
  // Without page arguments, the one empty entry opens `/panel`, and its file name gets a 1
  // instead.
  for (const at of pages.length ? pages : ['']) {
    await page.goto(hub.url + (at ? `/panel/${id}-${at}` : '/panel'))
    await page.waitForLoadState('networkidle').catch(() => {})
    await page.waitForTimeout(1200)
    console.log(page.url())
    await page.screenshot({ path: `look/panel-${id}-${at || 1}-${name}.png` })
  }
  if (name === 'tablet') {
    await page.locator('[aria-label^="Next page"]').focus()
    await page.keyboard.press('ArrowUp')
    await page.waitForTimeout(600)
    await page.screenshot({ path: `look/panel-sheet.png` })
  }
  await context.close()
}
await browser.close()
await hub.stop()

import { gzipSync } from 'node:zlib'
import { supportedLocales } from '../src/locales/catalogs'
import { expect, signIn, test } from './hub'

/*
 * On a slow tablet every file and every kilobyte delays the start. `vite.config.ts` assigns modules
 * to files by the names of their folders and files, so update it when you move one.
 */

test('the app starts with few and small files', async ({ hub }) => {
  const sizes = new Map<string, number>()
  async function take(path: string) {
    if (sizes.has(path)) return
    const text = await (await fetch(hub.url + path)).text()
    sizes.set(path, gzipSync(text).length)
    for (const [, name] of text.matchAll(/\b(?:from|import)"\.\/([^"]+)"/g)) {
      await take(`/assets/${name}`)
    }
  }
  const page = await (await fetch(hub.url)).text()
  for (const [, path] of page.matchAll(/(?:src|href)="([^"]+\.(?:js|css))"/g)) await take(path!)
  expect(sizes.size, [...sizes.keys()].join('\n')).toBeLessThanOrEqual(6)

  const weigh = (files: [string, number][]) => files.reduce((sum, [, size]) => sum + size, 0) / 1024
  const isText = ([path]: [string, number]) => path.startsWith('/assets/texts-')
  const texts = [...sizes].filter(isText)
  const program = [...sizes].filter((file) => !isText(file))
  expect(texts).toHaveLength(1)
  expect(weigh(program), 'KB of the program').toBeLessThan(300)
  expect(weigh(texts) / supportedLocales.length, 'KB of each language').toBeLessThan(30)
})

test('the first dashboard loads only a few more files', async ({ page, hub }) => {
  const loaded: string[] = []
  page.on('request', (request) => {
    if (['script', 'stylesheet'].includes(request.resourceType())) loaded.push(request.url())
  })
  // The client loads less urgent files only after the first page has had a second to start. They
  // don't count, so timers of a second or more never fire here.
  await page.addInitScript(() => {
    const { setTimeout } = window
    window.setTimeout = ((run: () => void, ms = 0) =>
      ms < 1000 ? setTimeout(run, ms) : 0) as typeof setTimeout
  })
  await signIn(page, hub)
  await page.goto('/dashboards/home')
  await expect(page.getByText('Worktop')).toBeVisible()
  await page.waitForLoadState('networkidle')
  expect(loaded.length, loaded.join('\n')).toBeLessThanOrEqual(10)
})

test('the page runs only its own scripts, and is dark before the app has loaded', async ({
  page,
}) => {
  await page.emulateMedia({ colorScheme: 'dark' })
  await page.route('**/assets/*.js', () => {})
  await page.goto('/', { waitUntil: 'commit' })
  await expect(page.locator('html')).toHaveClass('dark')
  const smuggled = await page.evaluate(async () => {
    const script = document.createElement('script')
    script.textContent = 'document.title = "owned"'
    document.head.append(script)
    const picture = document.createElement('div')
    picture.innerHTML = '<img src="data:," onerror="document.title = \'owned\'">'
    document.body.append(picture)
    await new Promise((resolve) => picture.firstChild!.addEventListener('error', resolve))
    return document.title
  })
  expect(smuggled).toBe('Yavo')
})

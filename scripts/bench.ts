import type { CDPSession, Page } from '@playwright/test'
import { type RunningHub, startHub } from '../hub/server'
import { launchBrowser, pairPanel, signIn } from './browser'
import { ensureBuilt } from './prepare.mjs'

/*
 * What the client costs a slow wall tablet, in numbers to compare between two versions. It judges
 * nothing and never fails.
 *   npm run bench                       the devices page
 *   npm run bench -- /dashboard --seconds 600
 *   npm run bench -- /panel             a wall panel with forty tiles
 */

const SLOWER = 6
const CHANGES_A_SECOND = 500
const HOMES = [500, 5000]
/** A tile or the heading of a group: the home is there to be seen. Some pages have neither. */
const FIRST_SCREEN = 'main :is(h2, [data-press])'
const CAMERA = 'Front Door Camera'
const TILES = 40
const COLUMNS = 8

const args = process.argv.slice(2)
const secondsAt = args.indexOf('--seconds')
const seconds = secondsAt < 0 ? 15 : Number(args.splice(secondsAt, 2)[1])
const path = args[0] ?? '/devices'

ensureBuilt()
const browser = await launchBrowser()
const rows: Record<string, Record<string, string>> = {}
for (const devices of HOMES) {
  const hub = await startHub({ extraDevices: devices, drift: false })
  rows[`${devices} devices`] = await measure(hub)
  if (devices === HOMES[0])
    console.log(`A camera's picture moves ${await pictureAfter(hub)} after a tap.`)
  await hub.stop()
}
await browser.close()
console.table(rows)

async function measure(hub: RunningHub) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  if (path.startsWith('/panel')) await hangPanel(page, hub)
  else await signIn(page, hub)
  const session = await page.context().newCDPSession(page)
  // Processor time: what else this machine does at the moment doesn't count.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })

  const sizes = await countBytes(session)
  const { shown } = await firstScreen(page)
  await page.goto(hub.url + path, { waitUntil: 'commit' })
  await Promise.race([shown, pause(60_000)])
  const start = await metrics(session)
  const { Script: script, texts, Stylesheet: style } = sizes()
  await settled(session)
  const rest = await metrics(session)

  await watchTasks(page)
  const before = await metrics(session, true)
  const busyBefore = (await metrics(session)).TaskDuration!
  const began = Date.now()
  const changes = await stream(hub)
  const busy = ((await metrics(session)).TaskDuration! - busyBefore) / ((Date.now() - began) / 1000)
  const longest = await page.evaluate(() => (window as { longestTask?: number }).longestTask ?? 0)
  const after = await metrics(session, true)
  await page.close()

  return {
    'script before the first screen': kilobytes(script),
    'texts of all languages': kilobytes(texts),
    style: kilobytes(style),
    'main thread to the first screen': `${start.TaskDuration!.toFixed(2)} s`,
    'main thread until it rests': `${rest.TaskDuration!.toFixed(2)} s`,
    'changes a second': (changes / seconds).toFixed(0),
    'main thread busy': `${(busy * 100).toFixed(0)} %`,
    'longest task at full speed': `${(longest / SLOWER).toFixed(0)} ms`,
    'heap before': kilobytes(before.JSHeapUsedSize!),
    'heap after': kilobytes(after.JSHeapUsedSize!),
  }
}

/** One page, full of tiles. */
async function hangPanel(page: Page, { home }: RunningHub) {
  const panel = home.panels[0]!
  const [first] = panel.pages!
  const widgets = home.devices.slice(0, TILES).map(({ id }, index) => ({
    id,
    pageId: first!.id,
    widgetType: 'device-button' as const,
    widgetConfig: { deviceId: id },
    col: (index % COLUMNS) + 1,
    row: Math.floor(index / COLUMNS) + 1,
    sortOrder: index,
  }))
  panel.pages = [
    { ...first!, gridConfig: { columns: COLUMNS, rows: TILES / COLUMNS, gap: 8 }, widgets },
  ]
  await pairPanel(page, panel.id)
}

/** `shown` resolves with the first screen. The page looks out for it: to be asked would cost it time. */
async function firstScreen(page: Page) {
  let tell = () => {}
  const shown = new Promise<void>((resolve) => (tell = resolve))
  await page.exposeFunction('firstScreenShown', () => tell())
  await page.addInitScript((selector) => {
    const { firstScreenShown } = window as unknown as { firstScreenShown: () => void }
    const observer = new MutationObserver(() => {
      if (!document.querySelector(selector)) return
      observer.disconnect()
      requestAnimationFrame(() => setTimeout(firstScreenShown))
    })
    observer.observe(document, { childList: true, subtree: true })
  }, FIRST_SCREEN)
  return { shown }
}

/** From a tap on a camera's tile, at this machine's full speed. */
async function pictureAfter(hub: RunningHub) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await signIn(page, hub)
  await page.goto(`${hub.url}/devices`)
  await page.getByPlaceholder('Search devices').fill(CAMERA)
  const tile = page.getByRole('main').getByRole('button', { name: CAMERA, exact: true })
  await tile.waitFor()
  const began = Date.now()
  await tile.click()
  await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0.1)
  const took = Date.now() - began
  await page.close()
  return `${(took / 1000).toFixed(1)} s`
}

/** Transferred bytes by kind so far. The languages, a file of their own, count apart. */
async function countBytes(session: CDPSession) {
  const kinds = new Map<string, string>()
  const total = { Script: 0, texts: 0, Stylesheet: 0 }
  session.on('Network.responseReceived', ({ requestId, type, response }) =>
    kinds.set(requestId, response.url.includes('/texts-') ? 'texts' : type),
  )
  session.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    const kind = kinds.get(requestId) as keyof typeof total
    if (kind in total) total[kind] += encodedDataLength
  })
  await session.send('Network.enable')
  return () => total
}

/** Until the main thread has had hardly anything to do for half a second. */
async function settled(session: CDPSession) {
  for (let quiet = 0, last = 0; quiet < 2;) {
    const { TaskDuration = 0 } = await metrics(session)
    quiet = TaskDuration - last < 0.02 ? quiet + 1 : 0
    last = TaskDuration
    await pause(250)
  }
}

async function metrics(session: CDPSession, collectGarbage = false) {
  if (collectGarbage) await session.send('HeapProfiler.collectGarbage')
  const { metrics: list } = await session.send('Performance.getMetrics')
  return Object.fromEntries(list.map(({ name, value }) => [name, value])) as Record<string, number>
}

function watchTasks(page: Page) {
  return page.evaluate(() => {
    const store = window as { longestTask?: number }
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) {
        store.longestTask = Math.max(store.longestTask ?? 0, duration)
      }
    }).observe({ type: 'longtask' })
  })
}

/** Numbers change as in a home full of chatty sensors: the same ones, however large the home. */
async function stream(hub: RunningHub) {
  const values = hub.home.devices
    .slice(0, HOMES[0])
    .flatMap((device) =>
      device.values.filter(({ currentValue }) => typeof currentValue === 'number'),
    )
  const end = Date.now() + seconds * 1000
  let sent = 0
  while (Date.now() < end) {
    for (let i = 0; i < CHANGES_A_SECOND / 50; i++) {
      // A step that shares no factor with the home's size reaches each of them in turn.
      const value = values[(sent++ * 7) % values.length]!
      hub.home.setValue(value.deviceId, value.valueKey, Number(value.currentValue) + 1)
    }
    await pause(20)
  }
  return sent
}

function kilobytes(bytes: number) {
  return `${(bytes / 1024).toFixed(0)} KB`
}

function pause(ms: number) {
  return new Promise((resolve) => setTimeout(resolve, ms))
}

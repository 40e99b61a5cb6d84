import { type RunningHub, startHub } from '../hub/server'
import { openBarePage, type BarePage } from './barePage'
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
/** What a first screen lets wait has come by then. */
const FOLLOWS_MS = 8_000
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
  const page = await openBarePage(browser, 1280, 800)
  if (path.startsWith('/panel')) await hangPanel(page, hub)
  else await signIn(page, hub)
  // Processor time: what else this machine does at the moment doesn't count.
  await page.send('Performance.enable', { timeDomain: 'threadTicks' })
  await page.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })

  const { shown } = await firstScreen(page)
  await page.goto(hub.url + path)
  await Promise.race([shown, pause(60_000)])
  const start = await metrics(page)
  const { script, texts, style } = await loadedFiles(page)
  await settled(page)
  const rest = await metrics(page)

  await pause(FOLLOWS_MS)
  await watchTasks(page)
  const busyBefore = (await metrics(page)).TaskDuration!
  const began = Date.now()
  const changes = await stream(hub)
  const busy = ((await metrics(page)).TaskDuration! - busyBefore) / ((Date.now() - began) / 1000)
  const longest = await page.evaluate<number>('window.longestTask ?? 0')

  // Collecting the garbage throws compiled code away, too: afterwards the page is busier for a while.
  const before = await metrics(page, true)
  await stream(hub)
  const after = await metrics(page, true)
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
async function hangPanel(page: BarePage, { home }: RunningHub) {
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
async function firstScreen(page: BarePage) {
  let tell = () => {}
  const shown = new Promise<void>((resolve) => (tell = resolve))
  await page.exposeFunction('firstScreenShown', () => tell())
  await page.addInitScript((selector) => {
    const { firstScreenShown } = window as unknown as { firstScreenShown: (what: string) => void }
    const observer = new MutationObserver(() => {
      if (!document.querySelector(selector)) return
      observer.disconnect()
      requestAnimationFrame(() => setTimeout(firstScreenShown, 0, ''))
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

/** Bytes of the program's files so far. The languages, a file of their own, count apart. */
async function loadedFiles(page: BarePage) {
  const files = await page.evaluate<[string, number][]>(
    "performance.getEntriesByType('resource').map((file) => [file.name, file.encodedBodySize])",
  )
  const sum = (kind: RegExp) =>
    files.reduce((bytes, [name, size]) => (kind.test(name) ? bytes + size : bytes), 0)
  const texts = sum(/\/texts-.*\.js$/)
  return { script: sum(/\.js$/) - texts, texts, style: sum(/\.css$/) }
}

/** Until the main thread has had hardly anything to do for half a second. */
async function settled(page: BarePage) {
  for (let quiet = 0, last = 0; quiet < 2;) {
    const { TaskDuration = 0 } = await metrics(page)
    quiet = TaskDuration - last < 0.02 ? quiet + 1 : 0
    last = TaskDuration
    await pause(250)
  }
}

async function metrics(page: BarePage, collectGarbage = false) {
  if (collectGarbage) await page.send('HeapProfiler.collectGarbage')
  const { metrics: list } = await page.send<{ metrics: { name: string; value: number }[] }>(
    'Performance.getMetrics',
  )
  return Object.fromEntries(list.map(({ name, value }) => [name, value]))
}

function watchTasks(page: BarePage) {
  return page.evaluate(`new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) {
      window.longestTask = Math.max(window.longestTask ?? 0, duration)
    }
  }).observe({ type: 'longtask' })`)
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

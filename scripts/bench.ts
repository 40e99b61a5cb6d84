import { type RunningHub, startHub } from '../hub/server'
import { openBarePage, type BarePage } from './barePage'
import { launchBrowser, pairPanel, signIn } from './browser'
import { ensureBuilt } from './prepare.mjs'

/*
 * Measures how much work the client is for a slow wall tablet, to compare two versions with each
 * other. There are no limits, so it never fails.
 *   npm run bench                       the devices page
 *   npm run bench -- /dashboard --seconds 600
 *   npm run bench -- /panel             a wall panel with forty tiles
 */

const CPU_SLOWDOWN = 6
const CHANGES_PER_SECOND = 500
const DEVICE_COUNTS = [500, 5000]
/**
 * The measurement of the first screen ends when the page shows a tile or the heading of a group. On
 * pages that have neither, it ends after a minute.
 */
const FIRST_SCREEN = 'main :is(h2, [data-press])'
const CAMERA = 'Front Door Camera'
/** After this time, the client has also loaded what it postpones until after the first screen. */
const POSTPONED_MS = 8_000
const TILES = 40
const COLUMNS = 8

const args = process.argv.slice(2)
const secondsAt = args.indexOf('--seconds')
const seconds = secondsAt < 0 ? 15 : Number(args.splice(secondsAt, 2)[1])
const path = args[0] ?? '/devices'

ensureBuilt()
const browser = await launchBrowser()
const rows: Record<string, Record<string, string>> = {}
for (const devices of DEVICE_COUNTS) {
  const hub = await startHub({ extraDevices: devices, simulateActivity: false })
  rows[`${devices} devices`] = await measure(hub)
  if (devices === DEVICE_COUNTS[0])
    console.log(`A camera's picture moves ${await timeToPicture(hub)} after a tap.`)
  await hub.stop()
}
await browser.close()
console.table(rows)

async function measure(hub: RunningHub) {
  const page = await openBarePage(browser, 1280, 800)
  if (path.startsWith('/panel')) await showPanel(page, hub)
  else await signIn(page, hub)
  // Measures processor time rather than elapsed time, so that other programs on this machine don't
  // change the result.
  await page.send('Performance.enable', { timeDomain: 'threadTicks' })
  await page.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })

  const { whenShown } = await watchFirstScreen(page)
  await page.goto(hub.url + path)
  await Promise.race([whenShown, pause(60_000)])
  const firstScreenMetrics = await metrics(page)
  const { script, texts, style } = await loadedFiles(page)
  await waitUntilIdle(page)
  const idleMetrics = await metrics(page)

  await pause(POSTPONED_MS)
  await watchTasks(page)
  const busyBefore = (await metrics(page)).TaskDuration!
  const startedAt = Date.now()
  const changes = await changeValues(hub)
  const busy =
    ((await metrics(page)).TaskDuration! - busyBefore) / ((Date.now() - startedAt) / 1000)
  const longest = await page.evaluate<number>('window.longestTask ?? 0')

  // The heap is measured after everything else, because it needs a garbage collection. This also
  // discards compiled code, which makes the page busier for a while and would distort the other
  // results.
  const heapBefore = await metrics(page, true)
  await changeValues(hub)
  const heapAfter = await metrics(page, true)
  await page.close()

  return {
    'script before the first screen': kilobytes(script),
    'texts of all languages': kilobytes(texts),
    style: kilobytes(style),
    'main thread to the first screen': `${firstScreenMetrics.TaskDuration!.toFixed(2)} s`,
    'main thread until it rests': `${idleMetrics.TaskDuration!.toFixed(2)} s`,
    'changes a second': (changes / seconds).toFixed(0),
    'main thread busy': `${(busy * 100).toFixed(0)} %`,
    'longest task at full speed': `${(longest / CPU_SLOWDOWN).toFixed(0)} ms`,
    'heap before': kilobytes(heapBefore.JSHeapUsedSize!),
    'heap after': kilobytes(heapAfter.JSHeapUsedSize!),
  }
}

/** Pairs the page as a wall panel, and fills the panel's only page with tiles. */
async function showPanel(page: BarePage, { home }: RunningHub) {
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

/**
 * Returns the promise `whenShown`, which resolves when the first screen is there. The page reports
 * this by itself, because asking the page repeatedly would add to the measured work.
 */
async function watchFirstScreen(page: BarePage) {
  let resolveShown = () => {}
  const whenShown = new Promise<void>((resolve) => (resolveShown = resolve))
  await page.exposeFunction('firstScreenShown', () => resolveShown())
  await page.addInitScript((selector) => {
    const { firstScreenShown } = window as unknown as { firstScreenShown: (what: string) => void }
    const observer = new MutationObserver(() => {
      if (!document.querySelector(selector)) return
      observer.disconnect()
      requestAnimationFrame(() => setTimeout(firstScreenShown, 0, ''))
    })
    observer.observe(document, { childList: true, subtree: true })
  }, FIRST_SCREEN)
  return { whenShown }
}

/**
 * Returns the time from a tap on a camera's tile until its picture moves. Unlike the other
 * measurements, this one doesn't slow down the processor.
 */
async function timeToPicture(hub: RunningHub) {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await signIn(page, hub)
  await page.goto(`${hub.url}/devices`)
  await page.getByPlaceholder('Search devices').fill(CAMERA)
  const tile = page.getByRole('main').getByRole('button', { name: CAMERA, exact: true })
  await tile.waitFor()
  const startedAt = Date.now()
  await tile.click()
  await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0.1)
  const duration = Date.now() - startedAt
  await page.close()
  return `${(duration / 1000).toFixed(1)} s`
}

/**
 * Returns how many bytes of the program have been loaded so far. The texts of all languages are in
 * a file of their own and counted separately.
 */
async function loadedFiles(page: BarePage) {
  const files = await page.evaluate<[string, number][]>(
    "performance.getEntriesByType('resource').map((file) => [file.name, file.encodedBodySize])",
  )
  const sum = (kind: RegExp) =>
    files.reduce((bytes, [name, size]) => (kind.test(name) ? bytes + size : bytes), 0)
  const texts = sum(/\/texts-.*\.js$/)
  return { script: sum(/\.js$/) - texts, texts, style: sum(/\.css$/) }
}

/** Waits until the main thread has been almost idle for half a second. */
async function waitUntilIdle(page: BarePage) {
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

/**
 * Changes numbers as in a home full of sensors. Only values of the first 500 devices change, so
 * that homes of different sizes can be compared.
 */
async function changeValues(hub: RunningHub) {
  const values = hub.home.devices
    .slice(0, DEVICE_COUNTS[0])
    .flatMap((device) =>
      device.values.filter(({ currentValue }) => typeof currentValue === 'number'),
    )
  const end = Date.now() + seconds * 1000
  let changeCount = 0
  while (Date.now() < end) {
    for (let i = 0; i < CHANGES_PER_SECOND / 50; i++) {
      // Steps of 7 spread the changes over many devices. They reach every value, unless the number
      // of values is a multiple of 7.
      const value = values[(changeCount++ * 7) % values.length]!
      hub.home.setValue(value.deviceId, value.valueKey, Number(value.currentValue) + 1)
    }
    await pause(20)
  }
  return changeCount
}

function kilobytes(bytes: number) {
  return `${(bytes / 1024).toFixed(0)} KB`
}

function pause(ms: number) {
  return new Promise((resolve) => setTimeout(resolve, ms))
}

import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import type { Page } from '@playwright/test'
import { extname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { expect, signIn, test as base } from './hub'

type Files = Map<string, string | Buffer>

/** The client with a page of camera tiles, in place of the one that the hub serves. */
const test = base.extend<object, { client: Files }>({
  client: [
    // eslint-disable-next-line no-empty-pattern
    async ({}, use) => use(await buildClient()),
    { scope: 'worker' },
  ],
  page: async ({ page, hub, client }, use) => {
    await page.route(
      ({ origin, pathname }) =>
        origin === hub.url && !/^\/(api|users|socket|config)/.test(pathname),
      (route) => {
        const name = new URL(route.request().url()).pathname.slice(1)
        const file = client.has(name) ? name : 'tests/cameraTiles/index.html'
        return route.fulfill({ body: client.get(file), contentType: types[extname(file)] })
      },
    )
    await countConnections(page)
    await signIn(page, hub)
    await page.goto('/tiles')
    await use(page)
  },
})

// A page that a test makes up counts as one from far away, and would be kept from the hub's events.
test.use({ permissions: ['local-network-access'], viewport: { width: 1280, height: 800 } })

const types: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
}

async function buildClient(): Promise<Files> {
  const path = (file: string) => fileURLToPath(new URL(file, import.meta.url))
  const bundle = await build({
    root: path('..'),
    configFile: false,
    logLevel: 'error',
    plugins: [vue(), tailwindcss()],
    resolve: { alias: { '@': path('../src') } },
    build: {
      write: false,
      minify: false,
      rollupOptions: { input: path('cameraTiles/index.html') },
    },
  })
  if (!('output' in bundle)) throw new Error('The client was not built in one piece')
  return new Map(
    bundle.output.map((file) => [
      file.fileName,
      file.type === 'chunk' ? file.code : Buffer.from(file.source),
    ]),
  )
}

async function countConnections(page: Page) {
  await page.addInitScript(() => {
    const peers: RTCPeerConnection[] = []
    const Peer = window.RTCPeerConnection
    window.RTCPeerConnection = class extends Peer {
      constructor(config?: RTCConfiguration) {
        super(config)
        peers.push(this)
      }
    }
    Object.assign(window, { peers })
  })
}

const openConnections = (page: Page) =>
  page.evaluate(() => {
    const { peers } = window as unknown as { peers: RTCPeerConnection[] }
    return peers.filter(({ connectionState }) => connectionState !== 'closed').length
  })

const tile = (page: Page, name: string) => page.getByRole('main').getByRole('button', { name })
const floating = (page: Page) => page.getByRole('region', { name: 'Front Door' })

test('a tap on a tile shows moving pictures, and closing ends the stream', async ({ page }) => {
  await tile(page, 'Front Door').waitFor()
  const start = Date.now()
  await tile(page, 'Front Door').click()
  const dialog = page.getByRole('dialog', { name: 'Front Door' })
  const video = dialog.locator('video')
  const time = () => video.evaluate((element: HTMLVideoElement) => element.currentTime)
  await expect.poll(time, { intervals: [50] }).toBeGreaterThan(0.2)
  expect(Date.now() - start).toBeLessThan(2000)
  await expect(dialog.getByRole('img', { name: 'Stream healthy' })).toBeVisible()
  await expect(dialog.getByText('Connecting...')).toBeHidden()
  await expect(dialog.getByRole('button', { name: 'Unmute' })).toBeVisible()

  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Take snapshot' }).click()
  expect((await download).suggestedFilename()).toMatch(/^snapshot_Front Door_[\dT-]+Z\.jpg$/)

  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
  expect(await openConnections(page)).toBe(0)
})

test('a stream that is refused says so, and was asked for without a credential', async ({
  page,
  hub,
}) => {
  hub.faults.fail('POST /webrtc', 404, {}, 2)
  const failure = page.waitForEvent('console', (line) => line.text().includes('Connection failed'))
  await tile(page, 'Front Door').click()
  expect((await failure).text()).toContain('WHEP request failed: 404')

  await page.getByRole('button', { name: 'Picture in Picture' }).click()
  await expect(floating(page).getByRole('alert')).toHaveText('WHEP request failed: 404')
  const offers = hub.journal.of('POST /webrtc')
  expect(offers).toHaveLength(2)
  for (const { headers } of offers) {
    expect(headers['content-type']).toBe('application/sdp')
    expect(headers).not.toHaveProperty('authorization')
  }
  await floating(page).getByRole('button', { name: 'Retry' }).click()
  await expect(floating(page).getByText('LIVE')).toBeVisible()
})

test('motion shows on the tile for as long as it lasts', async ({ page, hub }) => {
  const door = tile(page, 'Front Door')
  await door.waitFor()
  const report = (value: unknown) =>
    hub.home.setValue('front-door-camera', 'motion_detected', value)
  await expect(async () => {
    report('true')
    await expect(door).toContainText('MOTION', { timeout: 200 })
  }).toPass()
  report(1)
  await expect(door).not.toContainText('MOTION')
})

test('the floating window keeps its place, on every page and after a reload', async ({ page }) => {
  const float = async () => {
    await tile(page, 'Front Door').click()
    await page.getByRole('button', { name: 'Picture in Picture' }).click()
    await expect(page.getByRole('dialog')).toBeHidden()
  }
  const drag = async (x: number, y: number, toX: number, toY: number) => {
    await page.mouse.move(x, y)
    await page.mouse.down()
    await page.mouse.move(toX, toY, { steps: 3 })
    await page.mouse.up()
  }
  await float()
  const place = () => floating(page).boundingBox()
  await expect.poll(place).toEqual({ x: 920, y: 540, width: 340, height: 220 })

  await drag(1000, 550, 480, 210)
  await drag(735, 415, 895, 495)
  const chosen = { x: 400, y: 200, width: 495, height: 295 }
  await expect.poll(place).toEqual(chosen)
  await page.getByRole('link', { name: 'Linden House' }).click()
  await expect(page).not.toHaveURL(/tiles/)
  await expect.poll(place).toEqual(chosen)

  await page.goto('/tiles')
  await float()
  await expect.poll(place).toEqual(chosen)
  await page.setViewportSize({ width: 390, height: 844 })
  await expect.poll(place).toEqual({ ...chosen, x: 290 })
  await page.setViewportSize({ width: 1280, height: 800 })
  await expect.poll(place).toEqual(chosen)

  await floating(page).getByRole('button', { name: 'Expand' }).click()
  await expect(floating(page)).toBeHidden()
  await expect(page.getByRole('dialog', { name: 'Front Door' })).toBeVisible()
})

test('a stream that the hub has lost comes back when it is asked to', async ({ page, hub }) => {
  await tile(page, 'Front Door').waitFor()
  await page.clock.install()
  await page.reload()
  await tile(page, 'Front Door').click()
  const dialog = page.getByRole('dialog', { name: 'Front Door' })
  await expect(dialog.getByText('LIVE')).toBeVisible()

  hub.home.cameras.find(({ cameraId }) => cameraId === 'front-door-camera')!.connected = false
  await page.clock.fastForward(10_000)
  await expect(dialog.getByRole('img', { name: 'Stream not connected' })).toBeVisible()
  await dialog.getByRole('button', { name: 'Reconnect stream' }).click()
  await expect(dialog.getByRole('img', { name: 'Stream healthy' })).toBeVisible()
  await expect(dialog.getByText('LIVE')).toBeVisible()
})

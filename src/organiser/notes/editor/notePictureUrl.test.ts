/*
 * Checks which stored picture addresses are redirected to the hub in use and which stay as they
 * are. The table runs with a fixed active hub and one saved connection. The last test then
 * switches to the hub that serves the page, so it has to run after the table.
 */
import { beforeAll, expect, it } from 'vitest'
import { loadRuntimeConfig, setActiveHub } from '@/core/runtimeConfig'
import { notePictureUrl } from './notePictureUrl'

let useHubOfPage: () => void
beforeAll(async () => {
  await loadRuntimeConfig()
  useHubOfPage = setActiveHub('192.168.7.7', 16161)
  const saved = { id: '1', name: 'Home', ip: 'hub.home.example', port: 443, isCloud: false }
  localStorage.setItem('yavo_saved_connections', JSON.stringify([saved]))
})

const HUB = 'http://192.168.7.7:16161'

it.each([
  ['http://192.168.1.20:16161/pictures/a.png?v=2', `${HUB}/pictures/a.png?v=2`],
  ['http://localhost:8080/pictures/a.png', `${HUB}/pictures/a.png`],
  ['https://yavo.local/pictures/a.png', `${HUB}/pictures/a.png`],
  ['http://[fd00::1]/pictures/a.png', `${HUB}/pictures/a.png`],
  ['https://hub.home.example/pictures/a.png', `${HUB}/pictures/a.png`],
  ['/pictures/a.png', `${HUB}/pictures/a.png`],
  ['https://10.example/a.png', 'https://10.example/a.png'],
  ['http://172.32.0.1/a.png', 'http://172.32.0.1/a.png'],
  ['data:image/png;base64,AA==', 'data:image/png;base64,AA=='],
  ['javascript:alert(1)', null],
])('a picture stored as %s is loaded from %s', async (address, url) => {
  expect(await notePictureUrl(address)).toBe(url)
})

it('a picture stored under the public name of the hub’s page is loaded like the page itself', async () => {
  useHubOfPage()
  const { jsdom } = globalThis as unknown as { jsdom: { reconfigure(to: { url: string }): void } }
  // The host of the page must match exactly, so its subdomain below keeps its address and port.
  jsdom.reconfigure({ url: 'https://public.example/notes' })
  const load = (host: string) => notePictureUrl(`http://${host}:16161/pictures/a.png`)
  expect(await load('public.example')).toBe('https://public.example/pictures/a.png')
  expect(await load('other.public.example')).toBe(
    'http://other.public.example:16161/pictures/a.png',
  )
})

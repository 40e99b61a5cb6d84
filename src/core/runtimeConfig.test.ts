/*
 * Checks which mode and addresses the app chooses from the page's host, the shell, the
 * configuration file and a stored hub. `start` stubs these and loads a fresh copy of the module.
 * `localStorage` is cleared only after each test, so a second `start` within a test acts as a
 * restart of the same device.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

const shipped = {
  mode: 'auto',
  local: { apiUrl: '/api', wsUrl: 'ws://localhost:16161' },
  cloud: { apiUrl: 'https://cloud.test/api', wsUrl: 'wss://cloud.test' },
}
const withoutCloud = { mode: 'cloud', local: shipped.local }

interface Situation {
  host?: string
  file?: object | string
  shell?: 'phone' | 'desktop'
  storedHub?: [ip: string, port: string]
}

/** Starts the app anew, because the configuration is read only once in each run. */
async function start({ host = 'localhost', file = shipped, shell, storedHub }: Situation) {
  // Must come before the import. Otherwise the import would return the earlier module, which still
  // holds its loaded configuration.
  vi.resetModules()
  vi.stubGlobal('location', { hostname: host, search: '' })
  // Text is served unchanged, so that a test can send something that isn't valid JSON.
  const body = typeof file === 'string' ? file : JSON.stringify(file)
  vi.stubGlobal('fetch', () => Promise.resolve(new Response(body)))
  if (shell === 'phone') vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  if (shell === 'desktop') vi.stubGlobal('electronAPI', {})
  if (storedHub) {
    // Written directly, because `setActiveHub` would refuse the invalid entries that some cases
    // need.
    localStorage.setItem('yavo_active_hub_ip', storedHub[0])
    localStorage.setItem('yavo_active_hub_port', storedHub[1])
  }
  const runtime = await import('./runtimeConfig')
  // `config` is the object that the module itself keeps, so tests see later changes of the hub in
  // it.
  return { ...runtime, config: await runtime.loadRuntimeConfig() }
}

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test.each<[string, Situation, object]>([
  ['a private address', { host: '192.168.1.20' }, { mode: 'local', apiUrl: '/api' }],
  ['the last private range', { host: '172.31.0.5' }, { mode: 'local' }],
  [
    'an address just outside the private range',
    { host: '172.32.0.5' },
    { mode: 'cloud', apiUrl: 'https://cloud.test/api' },
  ],
  ['a .local name', { host: 'hall.local' }, { mode: 'local', wsUrl: 'ws://hall.local:16161' }],
  ['the phone shell', { shell: 'phone' }, { mode: 'capacitor', apiUrl: '', wsUrl: '' }],
  ['the desktop shell', { shell: 'desktop' }, { mode: 'electron', apiUrl: '/api' }],
  ['HTML in place of the file', { file: '<!doctype html>' }, { mode: 'local', apiUrl: '/api' }],
  ['an incomplete file', { file: '{"mode":' }, { mode: 'local', wsUrl: 'ws://localhost:16161' }],
  ['a file without its section', { file: withoutCloud, host: '10.0.0.2' }, { mode: 'local' }],
  [
    'a stored hub',
    { shell: 'phone', storedHub: ['10.0.0.7', '16161'] },
    { mode: 'capacitor', apiUrl: 'http://10.0.0.7:16161/api', wsUrl: 'ws://10.0.0.7:16161' },
  ],
  ['an invalid stored port', { storedHub: ['10.0.0.7', 'abc'] }, { apiUrl: '/api' }],
  [
    'a stored address that contains more than a host name',
    { storedHub: ['evil.test/x?', '80'] },
    { apiUrl: '/api' },
  ],
  [
    'a stored hub in cloud mode',
    { host: 'x.test', storedHub: ['10.0.0.7', '1'] },
    { mode: 'cloud' },
  ],
])('%s', async (_name, situation, expected) => {
  expect((await start(situation)).config).toMatchObject(expected)
})

describe('another hub', () => {
  test('is used at once, and after the next start', async () => {
    const phone = await start({ shell: 'phone' })
    const back = phone.setActiveHub('10.0.0.7', 16161)
    // Choosing a hub turns `capacitor` into `local` for this run. After a restart the shell
    // decides the mode again, and only the addresses come from the stored hub.
    expect(phone.config).toMatchObject({ mode: 'local', apiUrl: 'http://10.0.0.7:16161/api' })
    expect((await start({ shell: 'phone' })).config).toMatchObject({
      mode: 'capacitor',
      apiUrl: 'http://10.0.0.7:16161/api',
    })
    // Restores the stored entries as well as the current configuration, so the next start has no
    // hub either.
    back()
    expect(phone.config).toMatchObject({ mode: 'capacitor', apiUrl: '' })
    expect((await start({ shell: 'phone' })).config.apiUrl).toBe('')
  })

  test('is refused if its address contains more than a host name', async () => {
    const { setActiveHub, config } = await start({})
    // In a URL, the part before the @ would be read as a user name, and requests would go to
    // `evil.test`. The check runs before anything is changed or stored.
    expect(() => setActiveHub('10.0.0.7@evil.test/', 80)).toThrow('Not a hub address')
    expect(config.apiUrl).toBe('/api')
  })
})

test('a hub’s page knows that it has changed to cloud mode', async () => {
  const hubPage = await start({})
  expect(hubPage.hasEnteredCloudMode()).toBe(false)
  hubPage.enterCloudMode()
  expect(hubPage.hasEnteredCloudMode()).toBe(true)
  // This page was in cloud mode from the start, so its configured address equals the cloud address
  // and nothing was entered.
  expect((await start({ host: 'x.test' })).hasEnteredCloudMode()).toBe(false)
})

/*
 * Runs the real guard on an in-memory router and checks at which address a navigation ends.
 * `visit` turns a situation into a runtime mode, shell stubs, store contents and stored keys, then
 * installs the guard and makes the first navigation. The table covers single navigations, while
 * most later tests go on with the returned router to check history, overtaken navigations and the
 * end of a session. Through two module variables, tests can hold or fail the opening of a hub.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter, type RouteRecordRaw } from 'vue-router'
import { useWebrtcStore } from './cloud/useWebrtcStore'
import { installGuard } from './guard'
import { getRuntimeConfig, loadRuntimeConfig, type RuntimeMode } from './runtimeConfig'
import { installScopedCopies } from './scopedRoutes'
import { endSession } from './session'
import { useAuthStore } from './useAuthStore'
import { useTouchPanelStore } from './useTouchPanelStore'

/**
 * Set once the mock below has begun to open the hub `silent`. Calling it lets that attempt go on,
 * and fail.
 */
let endSilence: (() => void) | undefined
/**
 * While true, opening any hub fails. Pages of a hub that is already open must not notice.
 */
let isInTunnel = false
vi.mock('./cloud/openCloudHub', () => ({
  openFailure: {},
  // Leaves the store's `hubId` alone, so a test sees just the hub that `visit` put there. Ids
  // without a special meaning here, such as `abc`, open at once.
  openCloudHub: async (id: string) => {
    if (id === 'silent') await new Promise<void>((resolve) => (endSilence = resolve))
    // The guard's `relayStep` turns this rejection into a redirect to `/cloud`.
    if (id === 'gone' || id === 'silent' || isInTunnel) throw new Error()
  },
}))

// Since the list isn't empty, `dashboardStep` chooses from it without calling `loadDashboards`.
// `home` comes first, so it is the fallback when the last viewed id is unknown.
vi.mock('@/dashboards/useDashboardStore', () => ({
  useDashboardStore: () => ({ dashboards: [{ id: 'home' }, { id: 'garden' }] }),
}))

const component = { render: () => null }
const publicMeta = { requiresAuth: false }
/**
 * Order of the children doesn't matter for `/rooms/_redirect`: it matches `:id`, whereas the
 * settings need a `_redirect` child of their own. An unknown settings page such as
 * `/settings/removed` falls through to `NotFound`, by which the guard recognizes that it no longer
 * exists.
 */
const routes: RouteRecordRaw[] = [
  { path: '/', name: 'Hubs', component, meta: { hubsView: true } },
  { path: '/cloud', name: 'Cloud', component, meta: { cloudView: true } },
  { path: '/login', name: 'Login', component, meta: publicMeta },
  { path: '/register', name: 'Register', component, meta: publicMeta },
  { path: '/connect', name: 'Connect', component, meta: publicMeta },
  { path: '/pair', name: 'PanelPairing', component, meta: { ...publicMeta, panelPairing: true } },
  {
    path: '/play-pair',
    name: 'PlayPairing',
    component,
    meta: { ...publicMeta, panelPairing: true },
  },
  { path: '/panel/:pageId?', name: 'PanelPage', component, meta: { panelMode: true } },
  { path: '/play/:page?', name: 'Play', component, meta: { playMode: true } },
  { path: '/dashboards/:id', name: 'DashboardNew', component },
  { path: '/devices', name: 'Devices', component },
  {
    path: '/rooms',
    component,
    redirect: '/rooms/_redirect',
    children: [
      { path: 'overview', name: 'RoomsOverview', component },
      { path: ':id', name: 'RoomDetail', component },
    ],
  },
  {
    path: '/settings',
    component,
    redirect: '/settings/_redirect',
    children: ['integrations', 'matter-bridge', '_redirect'].map((path) => ({
      path,
      name: `Settings-${path}`,
      component,
    })),
  },
  { path: '/:path(.*)*', name: 'NotFound', component },
]

interface Situation {
  mode?: RuntimeMode
  shell?: 'phone' | 'desktop'
  signedIn?: boolean
  /**
   * The hub to which the relay is connected. If this is set, even to null, the user is signed in to
   * the cloud account.
   */
  relay?: string | null
  /**
   * The role of the device. `stored` is a panel whose role is only in the storage, and has to be
   * read first.
   */
  device?: 'touch' | 'play' | 'unpaired' | 'stored'
  /**
   * Entries for `localStorage`, written before the stores are first used.
   */
  stored?: Record<string, string>
}

vi.mock('socket.io-client', () => ({ io: () => ({ on() {}, onAny() {}, close() {} }) }))

beforeAll(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  await loadRuntimeConfig()
})
// `visit` sets just the globals and keys that a situation names. A `Capacitor` stub left behind
// would turn the next case into a phone.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

/**
 * Resolves when the first navigation has settled, with all its redirects. Left out, `signedIn` is
 * true and `mode` is `local`.
 */
async function visit(path: string, situation: Situation) {
  const { mode = 'local', shell, signedIn = true, relay, device, stored = {} } = situation
  setActivePinia(createPinia())
  getRuntimeConfig().mode = mode
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
  if (shell === 'phone') vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  if (shell === 'desktop') vi.stubGlobal('electronAPI', {})
  useAuthStore().accessToken = signedIn ? 'token' : null
  // Null and undefined differ here: with `relay: null` the user has a cloud token but no open hub,
  // which leads from `/devices` to `/cloud`.
  useAuthStore().cloudAccessToken = relay === undefined ? null : 'token'
  useWebrtcStore().hubId = relay ?? null
  const panel = useTouchPanelStore()
  panel.initialized = device !== 'stored'
  if (device === 'touch' || device === 'play') {
    panel.$patch({ deviceToken: 'token', isPanelMode: true, deviceMode: device })
  }
  // Panel devices in a shell take the guard's early branch, so a touch panel goes from `/devices`
  // to `/panel`. Without a shell, `pairedDeviceStep` sends the same device to `/panel/devices`.
  if (device && shell) vi.stubGlobal('location', { search: '?panel=1', href: 'http://localhost' })
  const router = createRouter({ history: createMemoryHistory(), routes })
  // The copies below `/h/{hubId}` have to exist before the first navigation, or `/h/abc/devices`
  // would match `NotFound`.
  installScopedCopies(router, routes)
  installGuard(router)
  await router.push(path)
  return router
}

// Each row holds the requested path, the situation and the final address. Several rows pass the
// guard more than once: `/` goes to `/dashboards/_redirect`, then to `/dashboards/home`.
test.each<[string, Situation, string]>([
  ['/devices', { signedIn: false }, '/login'],
  ['/devices', { signedIn: false, shell: 'phone', mode: 'capacitor' }, '/connect'],
  ['/devices', { signedIn: false, shell: 'desktop', mode: 'electron' }, '/connect'],
  ['/rooms/_redirect', { signedIn: false }, '/login'],
  ['/pair', { signedIn: false }, '/pair'],
  ['/nowhere', {}, '/nowhere'],
  // Signed-in users are redirected from the sign-in page.
  ['/login', {}, '/dashboards/home'],
  ['/', {}, '/dashboards/home'],
  ['/', { signedIn: false }, '/login'],
  ['/login', { mode: 'cloud', relay: null }, '/cloud'],
  // `/`, `/settings` and `/rooms` open the page that was viewed last, if it still exists.
  ['/', { stored: { lastViewedDashboard: 'garden' } }, '/dashboards/garden'],
  ['/', { stored: { lastViewedDashboard: 'removed' } }, '/dashboards/home'],
  ['/settings', {}, '/settings/integrations'],
  ['/settings', { stored: { lastViewedSettingsPage: 'matter-bridge' } }, '/settings/matter-bridge'],
  ['/settings', { stored: { lastViewedSettingsPage: 'removed' } }, '/settings/integrations'],
  ['/rooms', {}, '/rooms/overview'],
  ['/rooms', { stored: { lastViewedRoomsPage: 'r%2F1' } }, '/rooms/r%2F1'],
  ['/h/abc/settings', { mode: 'cloud', relay: 'abc' }, '/h/abc/settings/integrations'],
  // In cloud mode, the address contains the hub's id.
  ['/devices?deviceId=5', { mode: 'cloud', relay: 'abc' }, '/h/abc/devices?deviceId=5'],
  ['/devices', { mode: 'cloud', relay: null }, '/cloud'],
  ['/h/abc/devices', { mode: 'cloud', relay: 'abc' }, '/h/abc/devices'],
  ['/h/gone/devices', { mode: 'cloud', relay: null }, '/cloud'],
  ['/nowhere', { mode: 'cloud', relay: 'abc' }, '/h/abc/nowhere'],
  // A paired device stays on its own pages.
  ['/devices', { device: 'touch' }, '/panel/devices'],
  ['/devices', { device: 'play' }, '/play'],
  ['/play/clock', { device: 'touch' }, '/panel/devices'],
  ['/panel/1', { device: 'play' }, '/play'],
  ['/pair', { device: 'touch' }, '/panel/devices'],
  ['/play-pair', { device: 'play' }, '/play'],
  ['/panel/1', { device: 'touch', signedIn: false }, '/panel/1'],
  ['/panel/1', { signedIn: false }, '/login'],
  ['/devices', { device: 'touch', shell: 'phone', signedIn: false }, '/panel'],
  ['/play/clock', { device: 'play', shell: 'phone', signedIn: false }, '/play/clock'],
  ['/connect', { device: 'play', shell: 'phone', signedIn: false }, '/play'],
  // A phone that is to become a panel is redirected to the pairing page, and can stay there.
  ['/devices', { device: 'unpaired', shell: 'phone', signedIn: false }, '/pair'],
  ['/connect', { device: 'unpaired', shell: 'phone', signedIn: false }, '/pair'],
  ['/pair', { device: 'unpaired', shell: 'phone', signedIn: false }, '/pair'],
  ['/play-pair', { device: 'unpaired', shell: 'phone', signedIn: false }, '/play-pair'],
])('%s with %j leads to %s', async (path, situation, expected) => {
  // The comparison uses `fullPath`, so that a lost query such as `?deviceId=5` fails the row.
  const router = await visit(path, situation)
  expect(router.currentRoute.value.fullPath).toBe(expected)
})

test('a paired browser stays a panel after a reload, even if a user is signed in', async () => {
  const stored = {
    touch_panel_mode: 'true',
    touch_device_token: 'token',
    yavo_device_mode: 'play',
  }
  // The user counts as signed in, so `/` would lead to `/dashboards/home` if the pairing weren't
  // restored before the other steps.
  const router = await visit('/', { stored, device: 'stored' })
  expect(router.currentRoute.value.path).toBe('/play')
})

test('the pages viewed last are remembered, also if the address contains the hub’s id', async () => {
  const router = await visit('/h/abc/settings/matter-bridge', { mode: 'cloud', relay: 'abc' })
  // The guard stores the segment after `/settings/` or `/rooms/`, whatever precedes it, so the
  // prefix `/h/abc` doesn't end up in the key.
  await router.push('/h/abc/rooms/attic')
  expect(localStorage.getItem('lastViewedSettingsPage')).toBe('matter-bridge')
  expect(localStorage.getItem('lastViewedRoomsPage')).toBe('attic')
})

test('Back opens the previous page, and skips addresses that only redirect', async () => {
  const router = await visit('/devices', {})
  const { history } = router.options
  // `router.back()` returns before the navigation is done, so the path has to be polled.
  const isAt = (path: string) => vi.waitFor(() => expect(router.currentRoute.value.path).toBe(path))
  await router.push('/rooms')
  await router.push('/settings')
  router.back()
  await isAt('/rooms/overview')
  router.back()
  await isAt('/devices')

  // Adds two history entries without the router, as the browser does when the user types an
  // address. So the guard checks `/` only when Back leads to it, and then has to redirect.
  history.push('/')
  // Gives Back an entry to leave. The next Back lands on `/`, and the dashboard must take its
  // place, or the Back after that wouldn't reach `/devices`.
  history.push('/nowhere')
  router.back()
  await isAt('/dashboards/home')
  router.back()
  await isAt('/devices')
})

test('a navigation that waits for a home doesn’t replace a newer one', async () => {
  const router = await visit('/cloud', { mode: 'cloud', relay: null })
  // Not awaited, because it hangs in `relayStep` until `endSilence` is called.
  const waiting = router.push('/h/silent/devices')
  await vi.waitFor(() => expect(endSilence).toBeDefined())
  await router.push('/connect')
  // The old attempt now fails and yields `/cloud`. The guard must drop this result, since
  // `/connect` has been opened meanwhile.
  endSilence!()
  await waiting
  expect(router.currentRoute.value.path).toBe('/connect')
})

test('a lost relay doesn’t close the home’s page, but another home can’t be opened', async () => {
  const router = await visit('/h/abc/devices', { mode: 'cloud', relay: 'abc' })
  isInTunnel = true
  // Both the current page and the store name `abc`, so `relayStep` doesn't try to open the hub.
  // For `other` it has to, and fails.
  await router.push('/rooms')
  expect(router.currentRoute.value.path).toBe('/h/abc/rooms/overview')
  await router.push('/h/other/rooms')
  expect(router.currentRoute.value.path).toBe('/cloud')
  isInTunnel = false
})

test('when the session ends, the sign-in page opens', async () => {
  const router = await visit('/devices', {})
  // The token must go first: while the user is signed in and no home is lost, the guard ignores
  // the end of a session.
  useAuthStore().accessToken = null
  endSession()
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/login'))
})

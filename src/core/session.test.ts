// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { startHub, type RunningHub } from '../../hub/server'
import { issueToken } from '../../hub/sessions'
import { abortSignIn, unlessAborted } from './signInAttempt'
import { onHubEvent } from './hubEvents'
import {
  chosenHub,
  getRuntimeConfig,
  loadRuntimeConfig,
  setActiveHub,
  setTemporaryHub,
} from './runtimeConfig'
import { signOutReason, HUB_UNREACHABLE, resumeWhenReachable } from './session'
import { apiClient, apiJson, isHubUnavailable, withRefusalText } from './transport'
import { useAuthStore } from './useAuthStore'
import { useSocketStore } from './useSocketStore'
import { useTouchPanelStore } from './useTouchPanelStore'

/* Tests sign-in, token renewal and sign-out with a real demonstration hub. */

const stored = new Map<string, string>()
/**
 * Backs `localStorage` with the `stored` map, so a test can compare, copy or delete entries
 * directly. A missing key gives null, as in a browser.
 */
const storage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
  removeItem: (key: string) => void stored.delete(key),
}

/**
 * One hub serves the whole run, so a test that changes `hub.home` has to put the old values back.
 * `auth` and `socket` are replaced by `openClient`, so a test that still needs the earlier page
 * must keep its own reference.
 */
let hub: RunningHub
let auth: ReturnType<typeof useAuthStore>
let socket: ReturnType<typeof useSocketStore>

// The globals are set before the configuration is loaded and before the first store is created.
// The console spies stay in place for the whole run, and a later test reads the calls of
// `console.error`.
beforeAll(async () => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  hub = await startHub({ simulateActivity: false })
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('location', new URL(hub.url))
  await loadRuntimeConfig()
  setActiveHub('localhost', hub.port)
})
beforeEach(() => openClient())
// Signs out first and clears the storage last, so that nothing written during the sign-out reaches
// the next test. The data in `hub.home` isn't reset here.
afterEach(() => {
  auth.logout()
  hub.faults.clear()
  hub.journal.clear()
  stored.clear()
})
afterAll(() => hub.stop())

/** Opens a new page that shares the browser's storage with earlier ones. */
function openClient() {
  // A new Pinia gives new stores with fresh state. The storage survives, and so do module
  // variables such as `signOutReason`, which is why a test can see the reason an earlier page has
  // set.
  setActivePinia(createPinia())
  auth = useAuthStore()
  socket = useSocketStore()
}

async function signIn(email = 'anna@home.example') {
  const isIn = await auth.login(email, 'sunflower')
  // The hub's id can arrive after `login` has returned. Waiting for it ensures that a test which
  // opens another page next starts from a complete sign-in.
  if (isIn) await vi.waitFor(() => expect(auth.hubId).toBeTruthy())
  return isIn
}
const isOnline = () => vi.waitFor(() => expect(socket.connected).toBe(true))

test('a session continues after a restart, and ends with signing out', async () => {
  expect(await auth.login('anna@home.example', 'wrong')).toBe(false)
  expect(auth.loginRefused).toBe(true)
  expect(await signIn()).toBe(true)
  expect(auth.isAdmin).toBe(true)
  await isOnline()

  // `openClient` only replaces the references, so the old page's connection has to be closed here.
  socket.disconnect()
  openClient()
  // The stored token alone counts as signed in, before the hub has been asked. `checkAuth` then
  // confirms it, and the user's data is there afterwards.
  expect(auth.isAuthenticated).toBe(true)
  expect(await auth.checkAuth()).toBe(true)
  expect(auth.user?.email).toBe('anna@home.example')
  await isOnline()

  auth.logout()
  expect(socket.socket).toBeNull()
  expect([...stored.keys()].filter((key) => key.endsWith('Token'))).toEqual([])
})

test('the user is known after a sign-in, even if the response doesn’t contain them', async () => {
  hub.faults.omit('POST /auth/login', 'user')
  await signIn()
  await vi.waitFor(() => expect(auth.user?.email).toBe('anna@home.example'))
})

test('the user’s name is known, even if the hub sends it as `fullName`', async () => {
  // The name is taken out of a copy of the user, so `fullName` is the only field of the response
  // that can supply it. `hub.home` stays as it was.
  const { name, ...user } = hub.home.users[0]!
  hub.faults.fail('POST /auth/login', 200, { token: 'new', user: { ...user, fullName: name } })
  await auth.login('anna@home.example', 'sunflower')
  expect(auth.user?.name).toBe(name)
})

const accountDeleted = { error: 'Your account was deleted' }

// None of these answers counts as a refusal by the hub: a page of HTML or an empty body isn't the
// hub's own message, and 408, 429 and 503 are temporary even with a readable error. The tokens
// must therefore survive.
test.each([
  ['GET /users/me', 502, '<!doctype html>'],
  ['GET /users/me', 404, '<!doctype html>'],
  ['GET /users/me', 403, ''],
  ['GET /users/me', 408, accountDeleted],
  ['GET /users/me', 429, accountDeleted],
  ['POST /auth/refresh', 503, accountDeleted],
  ['POST /auth/refresh', 404, 'No such page'],
])(
  'if %s responds with %i %j at the start, the session is only interrupted',
  async (call, status, answer) => {
    await signIn()
    socket.disconnect()
    openClient()
    // The hub has to refuse the access token first, or the request for a new one would never be
    // sent and the prepared answer would not be used.
    if (call === 'POST /auth/refresh') auth.accessToken = 'run-out'
    hub.faults.fail(call, status, answer)
    expect(await auth.checkAuth()).toBe(false)
    expect(signOutReason.value).toBe(HUB_UNREACHABLE)
    expect(stored.get('refreshToken')).toBeTruthy()
    await signIn()
    expect(signOutReason.value).toBeNull()
  },
)

// Unlike the answers above, these combine a final status with the hub's own message. A 404 with
// `accountDeleted` ends the session, while a 404 with HTML only interrupts it.
test.each([
  ['GET /users/me', 403],
  ['GET /users/me', 404],
  ['POST /auth/refresh', 400],
  ['POST /auth/refresh', 404],
])('if %s refuses with %i, the session ends, and the user reads why', async (call, status) => {
  await signIn()
  await isOnline()
  if (call === 'POST /auth/refresh') auth.accessToken = 'run-out'
  hub.faults.fail(call, status, accountDeleted)
  await auth.confirmToken(auth.token!)
  expect(signOutReason.value).toEqual({ message: accountDeleted.error })
  expect(stored.has('refreshToken')).toBe(false)
})

describe('when another hub has the home’s address', () => {
  let comeHome: () => void
  beforeEach(async () => {
    await signIn()
    await isOnline()
    const { hubId, users } = hub.home
    // The hub is changed in place after the sign-in, because the sign-in needs its users. Without
    // users, the changed hub can't know Anna. `comeHome` writes the same saved values each time,
    // so a test may call it before `afterEach` does.
    comeHome = () => Object.assign(hub.home, { hubId, users })
    Object.assign(hub.home, { hubId: 'hub-elsewhere', users: [] })
  })
  afterEach(() => comeHome())

  test.each(['with', 'without'])(
    'a start %s a refresh token only interrupts the session',
    async (has) => {
      socket.disconnect()
      if (has === 'without') stored.delete('refreshToken')
      openClient()
      // Only `setTimeout` is faked, because `resumeWhenReachable` waits with it. This has to
      // happen before `checkAuth`, so that the wait begun there uses the fake timer.
      vi.useFakeTimers({ toFake: ['setTimeout'] })
      expect(await auth.checkAuth()).toBe(false)
      expect([signOutReason.value, auth.hubId]).toEqual([HUB_UNREACHABLE, null])

      // Emptied so that the single `GET /info` expected below comes from the retry. Advancing by
      // 10,000 ms, exactly one retry interval, allows one check.
      hub.journal.clear()
      await vi.advanceTimersByTimeAsync(10_000)
      await vi.waitFor(() => expect(hub.journal.of('GET /info')).toHaveLength(1))
      comeHome()
      // A check that fails starts another wait of 10 seconds, so every attempt moves the clock on
      // by a further interval until the user is known again.
      const goesOn = async () => {
        await vi.advanceTimersByTimeAsync(10_000)
        expect(auth.user?.name).toBe('Anna Novak')
      }
      await vi.waitFor(goesOn, { interval: 500, timeout: 20_000 })
      // The journal was emptied before the first retry, so this covers the whole wait: the app has
      // sent nothing that either hub refused.
      expect(hub.journal.entries.filter(({ status }) => status >= 400)).toEqual([])
      expect([signOutReason.value, auth.hubId]).toEqual([null, 'hub-linden-house'])
      vi.useRealTimers()
    },
  )

  test('an open page waits for its own hub, and doesn’t send the refresh token to the other one', async () => {
    await auth.confirmToken(auth.token!)
    // Tries both cases, with and without a refresh token. The rejection is turned into a value, so
    // that its kind can be checked.
    for (const refreshToken of [auth.refreshToken, null]) {
      auth.refreshToken = refreshToken
      const reason: unknown = await apiJson('/rooms').catch((error: unknown) => error)
      expect(isHubUnavailable(reason)).toBe(true)
    }
    expect(hub.journal.of('POST /auth/refresh')).toEqual([])
    comeHome()
    // The last round has left the refresh token null, so this request has to succeed with the
    // access token alone.
    expect(await apiJson('/rooms')).toBeInstanceOf(Array)
  })
})

test('the id of the hub that confirms the user is stored, even if it has changed', async () => {
  await signIn()
  const { hubId, users } = hub.home
  // The id changes from `hub-linden-house` to `hub-linden-house-renamed` while the users stay. The
  // hub still confirms the user, so the new id is adopted instead of the session being
  // interrupted.
  hub.home.hubId += '-renamed'
  await auth.checkAuth()
  await vi.waitFor(() => expect(auth.hubId).toBe(hub.home.hubId))
  // Now the stored id matches the hub, so its not knowing the user is a real refusal and ends the
  // session. With a different id, the same answer would only interrupt it.
  hub.home.users = []
  await auth.confirmToken(auth.token!)
  expect(auth.isAuthenticated).toBe(false)
  expect([...stored.keys()].filter((key) => key.startsWith('yavo_signed_in'))).toEqual([])
  Object.assign(hub.home, { hubId, users })
})

test('the check at the start has a timeout, if the hub doesn’t respond', async () => {
  await signIn()
  socket.disconnect()
  openClient()
  hub.faults.delay('GET /users/me', 2_000)
  // Keeps the real function before the spy replaces it, because the replacement calls it and would
  // otherwise call itself. Whatever time is asked for becomes 50 ms, far below the 2,000 ms delay
  // of the response.
  const { timeout } = AbortSignal
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout.call(AbortSignal, 50))
  expect(await auth.checkAuth()).toBe(false)
  expect(signOutReason.value).toBe(HUB_UNREACHABLE)
  // Without this, later tests would also run with a timeout of 50 ms.
  vi.mocked(AbortSignal.timeout).mockRestore()
})

test('an old tab doesn’t undo the next user’s sign-in', async () => {
  await signIn()
  // Both pages share `stored`, but the old one still holds Anna's tokens in its own store. Its
  // renewal may succeed or fail for itself, but must leave the entries written by Jonas's sign-in
  // alone.
  const oldTab = auth
  openClient()
  await signIn('jonas@home.example')
  const kept = new Map(stored)

  expect(await oldTab.refreshAccessToken()).toBe(true)
  expect(stored).toEqual(kept)
  oldTab.refreshToken = 'run-out'
  expect(await oldTab.refreshAccessToken()).toBe(false)
  expect(oldTab.isAuthenticated).toBe(false)
  expect(stored).toEqual(kept)
})

test.each([
  ['checkAuth', 'GET /users/me', 200],
  ['checkAuth', 'GET /users/me', 404],
  ['refreshAccessToken', 'POST /auth/refresh', 200],
  ['refreshAccessToken', 'POST /auth/refresh', 404],
] as const)(
  'a late response to %s (%s, %i) doesn’t change the next user’s session',
  async (check, call, status) => {
    await signIn()
    if (status === 404) hub.faults.fail(call, status, accountDeleted)
    // `hold` keeps back the hub's response until `answer` is called, so the sign-out and the next
    // sign-in fit in between.
    const answer = hub.faults.hold(call)
    // The spy lets calls through and only shows when the request has reached the hub. For `GET
    // /users/me` it waits for `GET` and `/api/users/me`. Signing out earlier could happen before
    // the request is even sent.
    const arrivals = vi.spyOn(hub.faults, 'take')
    const late = auth[check]()
    const [method, path] = call.split(' ')
    await vi.waitFor(() => expect(arrivals).toHaveBeenCalledWith(method, `/api${path}`))
    arrivals.mockRestore()
    auth.logout()
    await signIn('jonas@home.example')
    const kept = new Map(stored)
    answer()
    await late
    expect(auth.user?.email).toBe('jonas@home.example')
    expect(auth.token).toBe(kept.get('accessToken'))
    expect(stored).toEqual(kept)
  },
)

test('the cloud service doesn’t get a hub’s token', () => {
  stored.set('accessToken', 'given by the hub')
  const config = getRuntimeConfig()
  const { mode } = config
  config.mode = 'cloud'
  openClient()
  expect(auth.token).toBeNull()
  // The configuration object is shared with later tests, so the mode is put back. The page is
  // opened again after each change, so that a new store reads the storage in that mode.
  config.mode = mode
  openClient()
  expect(auth.token).toBe('given by the hub')
})

test('another hub doesn’t get a hub’s token', async () => {
  await signIn()
  socket.disconnect()
  const goBack = setTemporaryHub('10.0.0.7:16161')
  openClient()
  expect(auth.isAuthenticated).toBe(false)
  goBack()
  openClient()
  expect(auth.isAuthenticated).toBe(true)

  // Earlier versions stored only the tokens, and not which hub issued them.
  stored.delete('yavo_signed_in_at')
  // Without the entry about the sign-in, the tokens are still accepted for the usual hub, but not
  // for the temporary one.
  openClient()
  expect(auth.isAuthenticated).toBe(true)
  setTemporaryHub('10.0.0.7:16161')
  openClient()
  expect(auth.isAuthenticated).toBe(false)
  goBack()
})

// The last two columns are `loginRefused` and `loginLockedText`. A 404 counts as a refusal only
// with the hub's own message, and a 429 is no refusal, but its message is shown if there is one.
test.each([
  [200, '<!doctype html>', false, ''],
  [404, '<!doctype html>', false, ''],
  [404, { error: 'Unknown user' }, true, ''],
  [422, { error: 'Not an email address' }, true, ''],
  [423, { message: 'Your account is locked' }, true, 'Your account is locked'],
  [429, { error: 'Try again in 5 minutes' }, false, 'Try again in 5 minutes'],
  [429, '', false, ''],
])('if the hub responds to a sign-in with %i %j', async (status, answer, isRefused, lockedText) => {
  hub.faults.fail('POST /auth/login', status, answer)
  expect(await signIn()).toBe(false)
  expect([auth.loginRefused, auth.loginLockedText]).toEqual([isRefused, lockedText])
})

test('registering sends the form’s fields, and returns why it failed', async () => {
  expect(await auth.register('eva@home.example', 'Eva', 'long enough')).toMatchObject({
    success: true,
  })
  expect(hub.journal.of('POST /auth/register')[0]?.body).toEqual({
    username: 'eva@home.example',
    displayName: 'Eva',
    password: 'long enough',
  })
  expect(auth.user?.name).toBe('Eva')
  expect(await auth.register('anna@home.example', 'Anna', 'long enough')).toEqual({
    success: false,
    error: 'This user already exists',
  })
  // Several messages are joined with a comma: `Too short` and `Too simple` become `Too short, Too
  // simple`.
  const error = [{ message: 'Too short' }, { message: 'Too simple' }]
  hub.faults.fail('POST /auth/register', 400, { error })
  expect(await auth.register('eva@home.example', 'Eva', 'x')).toEqual({
    success: false,
    error: 'Too short, Too simple',
  })
})

const anna = ['anna@home.example', 'sunflower'] as const
const pinOf = ({ home }: RunningHub) => [...home.panelPins.keys()][0]!

/**
 * Directs the cloud's address to the test hub, where prepared answers take the place of the token
 * and the user's data.
 */
function enterCloud() {
  getRuntimeConfig().cloudApiUrl = `${hub.url}/api`
  hub.faults.fail('POST /oauth2/token', 200, { access_token: 'given' })
  hub.faults.fail('GET /oauth2/userinfo', 200, { id: 'anna' })
  return auth.loginToCloud(...anna)
}

// Each way in is a function, because `auth` and `hub` are assigned only once the hooks have run.
// The second column is the call whose response is held back.
test.each<[entry: string, call: string, enter: () => Promise<unknown>]>([
  ['a sign-in', 'POST /auth/login', () => auth.login(...anna)],
  ['another hub', 'POST /auth/login', () => auth.loginToHub('127.0.0.1', hub.port, ...anna)],
  ['the cloud account', 'POST /oauth2/token', enterCloud],
  ['a registration', 'POST /auth/register', () => auth.register('mia', 'Mia', 'long enough')],
  ['a link', 'GET /users/me', () => auth.handleOAuthCallback(issueToken('access', 'anna'), null)],
  ['a pairing', 'POST /auth/pair-device', () => useTouchPanelStore().pairWithPin(pinOf(hub))],
])(
  'a user who leaves %s before its response stays signed in as before',
  async (_entry, call, enter) => {
    await signIn('jonas@home.example')
    const kept = new Map(stored)
    const answer = hub.faults.hold(call)
    // The rejection is caught at once, since leaving may make an entry fail, and that result
    // doesn't matter here.
    const late = enter().catch(() => {})
    abortSignIn()
    answer()
    await late
    // Shows that the hub accepted the entry. The old session was therefore kept because the user
    // left, and not because the hub refused.
    expect(hub.journal.of(call).at(-1)?.status).toBeLessThan(300)
    expect(auth.user?.email).toBe('jonas@home.example')
    expect(stored).toEqual(kept)
  },
)

test('a late response of one hub doesn’t replace a later sign-in to another one', async () => {
  const slow = await startHub({ simulateActivity: false })
  // The first hub's response is held until the second sign-in is complete, so it arrives last and
  // would win if the order of responses decided.
  const answer = slow.faults.hold('POST /auth/login')
  const late = auth.loginToHub('localhost', slow.port, ...anna)
  await auth.loginToHub('localhost', hub.port, 'jonas@home.example', 'sunflower')
  answer()
  expect(await late).toMatchObject({ success: false })
  expect(chosenHub()).toBe(`localhost:${hub.port}`)
  expect(auth.user?.email).toBe('jonas@home.example')
  await slow.stop()
})

test('after a sign-out in another tab, the notice about the unreachable home disappears', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  signOutReason.value = HUB_UNREACHABLE
  const goOn = vi.fn()
  // Not awaited, because the wait ends only when the clock is moved below. `isSignInUnchanged`
  // returns false, so the loop stops after one interval without continuing. No session has ended
  // meanwhile, so the notice is set to null.
  void resumeWhenReachable(
    () => false,
    async () => true,
    goOn,
  )
  await vi.advanceTimersByTimeAsync(10_000)
  expect(signOutReason.value).toBeNull()
  expect(goOn).not.toHaveBeenCalled()
  vi.useRealTimers()
})

test('a session doesn’t continue while a user is signing in', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  signOutReason.value = HUB_UNREACHABLE
  const goOn = vi.fn()
  void resumeWhenReachable(
    () => true,
    async () => true,
    goOn,
  )
  let refuse = () => {}
  // The pending promise counts as a sign-in in progress. `refuse` is set immediately, because a
  // promise runs its function while it is being created.
  const signingIn = unlessAborted(new Promise((_, reject) => (refuse = reject)))
  // After the first interval the home responds, but the open sign-in makes `canContinue` false, so
  // the loop waits again. Once the sign-in has failed, the second interval continues the session.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(goOn).not.toHaveBeenCalled()
  refuse()
  await signingIn.catch(() => {})
  await vi.advanceTimersByTimeAsync(10_000)
  expect(goOn).toHaveBeenCalled()
  vi.useRealTimers()
})

describe('an expired token', () => {
  beforeEach(async () => {
    await signIn()
    await isOnline()
    // Replaces the token only in the store, so the hub refuses the next request. The journal is
    // emptied afterwards, so that calls from the sign-in aren't counted.
    auth.accessToken = 'run-out'
    hub.journal.clear()
  })

  test('is renewed once for several refused requests, and each of them is repeated', async () => {
    const answers = await Promise.all([apiJson('/rooms'), apiJson('/areas'), apiJson('/scenes')])
    expect(answers.every(Array.isArray)).toBe(true)
    // Three refused requests share one renewal; without that, the journal would hold three.
    expect(hub.journal.of('POST /auth/refresh')).toHaveLength(1)
    expect(stored.get('accessToken')).toBe(auth.token)
  })

  test('ends the session if it can’t be renewed', async () => {
    auth.refreshToken = 'run-out'
    await expect(apiJson('/rooms')).rejects.toThrow('Please sign in')
    expect(auth.isAuthenticated).toBe(false)
    expect(socket.socket).toBeNull()
    expect(signOutReason.value).toBe('auth.sessionExpired')
  })

  test('doesn’t end the session while the hub is starting', async () => {
    hub.faults.fail('POST /auth/refresh', 503, { error: 'The hub is starting' })
    await expect(apiJson('/rooms')).rejects.toThrow("The home can't be reached")
    expect(auth.isAuthenticated).toBe(true)
    // The prepared 503 applied to one request only. The access token is still the invalid one, so
    // this call renews it and then succeeds.
    expect(await apiJson('/rooms')).toBeInstanceOf(Array)
  })

  test('is renewed by the check at start', async () => {
    expect(await auth.checkAuth()).toBe(true)
    expect(auth.user?.name).toBe('Anna Novak')
  })

  test('doesn’t sign out the next user, or repeat the request for them', async () => {
    hub.faults.delay('GET /rooms', 60)
    // The expectation is attached before the sign-out, so the rejection is handled whenever it
    // arrives. The delay of 60 ms keeps the refusal open while the user changes.
    const late = expect(apiJson('/rooms')).rejects.toMatchObject({ status: 401 })
    auth.logout()
    await signIn('jonas@home.example')
    await late
    expect(auth.user?.email).toBe('jonas@home.example')
    expect(hub.journal.of('GET /rooms')).toHaveLength(1)
  })
})

test('a refused request is repeated only once', async () => {
  await signIn()
  // Both the first request and its repetition get a 401. The first leads to a renewal, the second
  // goes to the caller, and the session stays because the renewal itself succeeded.
  hub.faults.fail('GET /rooms', 401, { error: 'Not for you' }, 2)
  await expect(apiJson('/rooms')).rejects.toThrow('Not for you')
  expect(hub.journal.of('GET /rooms')).toHaveLength(2)
  expect(auth.isAuthenticated).toBe(true)
})

// The hub's own message comes first, and an empty one counts as missing. A 413 has its own text
// even if the body is HTML or has no message.
test.each([
  [500, { error: 'Device offline' }, 'Device offline'],
  [400, { error: '' }, 'API error: 400 Bad Request'],
  [404, '<!DOCTYPE html><p>404', 'Received HTML instead of JSON from API.'],
  [502, 'Bad gateway', 'Received invalid JSON from API response.'],
  [413, '<html><h1>413 Request Entity Too Large</h1>', 'The file is too large'],
  [413, {}, 'The file is too large'],
  [413, { error: 'This recording is too long' }, 'This recording is too long'],
])('a response %i %j throws the right message', async (status, body, text) => {
  await signIn()
  hub.faults.fail('GET /rooms', status, body)
  await expect(apiJson('/rooms')).rejects.toThrow(text)
})

test('a refusal without a reason can get its own text', async () => {
  await signIn()
  // A function, so that each case sends a new request. The given text is used only where neither
  // the hub nor the app has a better one: a 500 without a message becomes `Upload failed (500)`,
  // while a 413 keeps the app's text.
  const ask = () => withRefusalText((status) => `Upload failed (${status})`, apiJson('/rooms'))
  const cases: [number, object | string, string][] = [
    [500, {}, 'Upload failed (500)'],
    [500, { error: 'Not now' }, 'Not now'],
    [413, {}, 'The file is too large'],
  ]
  for (const [status, body, text] of cases) {
    hub.faults.fail('GET /rooms', status, body)
    await expect(ask()).rejects.toMatchObject({ status, message: text })
  }
})

test('an empty response is null for apiJson, and an error for apiClient', async () => {
  await signIn()
  hub.faults.fail('GET /rooms', 200, '', 2)
  expect(await apiJson('/rooms')).toBeNull()
  await expect(apiClient.get('/rooms')).rejects.toThrow()
})

test('the next user sees no data of the previous one, and gets live events', async () => {
  const entities = useEntitiesStore()
  await signIn()
  await entities.initialize()
  expect(entities.devices.length).toBeGreaterThan(0)
  auth.logout()
  expect(entities.devices).toEqual([])

  const heard = vi.fn()
  // Registered while nobody is signed in, so the listener has to work with a connection that is
  // opened later.
  const stop = onHubEvent('device_value_changed', heard)
  await signIn('jonas@home.example')
  // The hub's event would be missed if it were sent before the connection is open.
  await isOnline()
  hub.hub.emit('device_value_changed', { deviceId: 'x', valueKey: 'on_off', value: true })
  await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(1))
  stop()
})

describe('the live connection', () => {
  beforeEach(async () => {
    await signIn()
    await isOnline()
  })

  test('reconnects with a valid token after the hub has closed it', async () => {
    auth.accessToken = 'run-out'
    // The socket gets the invalid token as well, so that reconnecting depends on a renewal.
    socket.renewToken('run-out')
    hub.dropSockets()
    // Waits for the loss first; otherwise the later check could pass on the old connection.
    await vi.waitFor(() => expect(socket.connected).toBe(false))
    expect(socket.emit('people:chat:message', {})).toBe(false)
    await vi.waitFor(() => expect(socket.connected).toBe(true))
    expect(hub.journal.of('POST /auth/refresh')).toHaveLength(1)
  })

  test('sends no token of a chosen hub to the hub that serves the page, unless both are the same', async () => {
    const other = await startHub({ simulateActivity: false })
    other.home.hubId = 'hub-elsewhere'
    const goBack = setActiveHub('localhost', other.port)
    // The spy has recorded calls since the start of the run, so an earlier connection error could
    // satisfy the check below.
    vi.mocked(console.error).mockClear()
    await signIn()
    const refused = ['[SocketStore] ✗ Connection error:', 'Unauthorized']
    await vi.waitFor(() => expect(console.error).toHaveBeenCalledWith(...refused))
    // With equal ids, both addresses count as the same hub, and a later attempt to connect
    // succeeds without another sign-in.
    other.home.hubId = hub.home.hubId
    await isOnline()
    goBack()
    await other.stop()
  })

  test('passes the hub’s reply to the callback', async () => {
    const answer = await new Promise((resolve) => socket.emit('clock:ping', { t0: 0 }, resolve))
    expect(answer).toEqual({ serverTime: expect.any(Number) })
  })

  test('belongs to the user who signed in last', async () => {
    // Asks the hub, because the page's own `connected` could still describe Anna's connection. The
    // list is checked repeatedly until hers is gone and only Jonas's remains.
    const users = () => [...hub.hub.io.sockets.sockets.values()].map(({ data }) => data.user.email)
    await signIn('jonas@home.example')
    await isOnline()
    await vi.waitFor(() => expect(users()).toEqual(['jonas@home.example']))
  })
})

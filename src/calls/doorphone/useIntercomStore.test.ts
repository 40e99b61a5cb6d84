// @vitest-environment node
import { createPinia, getActivePinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onHubEvent } from '@/core/hubEvents'
import { HUB_UNREACHABLE } from '@/core/session'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useIntercomStore } from './useIntercomStore'

/* Runs the store of one browser tab against the demonstration hub. */

let intercom: ReturnType<typeof useIntercomStore>

runHub()
// A new Pinia gives each test an empty store. The sign-in comes before `initialize`, so that the
// lists are loaded for the signed-in user.
beforeEach(async () => {
  setActivePinia(createPinia())
  intercom = useIntercomStore()
  garage().connected = true
  await signIn()
  await intercom.initialize()
})
// Works from the hub's list and not from the store's, so it also ends calls that the tab has
// forgotten or never joined. Otherwise they would still be there in the next test.
afterEach(async () => {
  for (const { id } of await jonas('GET', '/calls/active')) {
    await jonas('POST', `/calls/${id}/hangup`)
  }
})

/**
 * This is the hub's own record, so changing a field of it changes what the hub does and sends.
 */
const garage = () => hub.home.cameras.find(({ cameraId }) => cameraId === 'garage-camera')!

/** Sends a request as another user, from another device. */
async function jonas(method: string, path: string) {
  // The request goes through the global `fetch`, which some tests replace. They restore it before
  // they call this function, or Jonas would be cut off as well.
  const headers = { Authorization: `Bearer ${await tokenOf('jonas@home.example')}` }
  return (await fetch(`${hub.url}/api/intercom${path}`, { method, headers })).json()
}

async function tokenOf(email: string): Promise<string> {
  const login = await fetch(`${hub.url}/api/auth/login`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ email, password: 'sunflower' }),
  })
  return ((await login.json()) as { accessToken: string }).accessToken
}

/** Rings at a door. Returns the call's id once this tab rings. */
async function ringAt(cameraId: string): Promise<string> {
  hub.hub.internalEvents.emit('doorbell', cameraId)
  // The check is by door and not by id. An earlier call at the same door has to be gone from this
  // tab first, or its id could be returned.
  await vi.waitFor(() => expect(intercom.activeCall?.cameraId).toBe(cameraId))
  expect(intercom.hasIncomingCall).toBe(true)
  return intercom.activeCall!.id
}

const until = (check: () => boolean) => vi.waitFor(() => expect(check()).toBe(true))
const isFree = () => until(() => intercom.activeCall === null)

/**
 * Returns as soon as the tab has noticed the loss. It then connects again by itself, unless the
 * test has set `refuseSockets`.
 */
async function loseConnection() {
  hub.dropSockets()
  await until(() => !useSocketStore().connected)
}

/**
 * One map serves all stores that a test opens, just as the tabs of a browser share their storage.
 * The id of the current call is found here by a tab that is opened later.
 */
function stubLocalStorage() {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  })
}

test('only the device that answers is in the call', async () => {
  const theirs = await ringAt('front-door-camera')
  await jonas('POST', `/calls/${theirs}/answer`)
  await isFree()
  // The call is still in the hub's list. But it was answered on another device, so loading the list
  // doesn't show it here again.
  await intercom.loadActiveCalls()
  expect(intercom.activeCall).toBeNull()
  await jonas('POST', `/calls/${theirs}/hangup`)

  const mine = await ringAt('front-door-camera')
  await intercom.answerCall(mine)
  expect(intercom.isInCall).toBe(true)
  expect(intercom.streamEndpoint?.whepUrl).toMatch(/^http/)
  await intercom.openDoor(mine)
  expect(intercom.activeCall?.doorOpened).toBe(true)
  // Another user has just opened the door, so the hub refuses a second opening.
  expect(await intercom.openDoor(mine)).toBe(true)
  await jonas('POST', `/calls/${mine}/hangup`)
  await isFree()
  // The call that Jonas answered is in the history too, so the first entry also shows that the
  // newest call comes first.
  await intercom.loadCallHistory()
  expect(intercom.callHistory[0]).toMatchObject({ id: mine, status: 'ended' })
})

test('if two devices answer, the hub decides, and the later one shows an error', async () => {
  const call = await ringAt('front-door-camera')
  // The response is held so that the event about the answer overtakes it.
  const release = hub.faults.hold(`POST /intercom/calls/${call}/answer`)
  const answered = intercom.answerCall(call)
  await until(() => intercom.isAnsweringCall)
  // The event doesn't say who has answered. While its own request is running, the tab must not
  // take it as somebody else's answer and drop the call.
  hub.hub.emit('intercom:call_answered', { callId: call })
  release()
  await answered
  expect(intercom.isInCall).toBe(true)
  await intercom.hangupCall(call)

  const next = await ringAt('front-door-camera')
  // With its socket down, the tab isn't told that Jonas has answered. It still shows the call, so
  // the user can tap "Answer", and the hub has to refuse.
  await loseConnection()
  await jonas('POST', `/calls/${next}/answer`)
  await expect(intercom.answerCall(next)).rejects.toThrow('Somebody else has answered')
  await isFree()

  await jonas('POST', `/calls/${next}/hangup`)
  // The tab learns of a new call through its socket, so the door may only ring once that is
  // connected again.
  await until(() => useSocketStore().connected)
  const last = await ringAt('front-door-camera')
  // Here the hub has clearly refused, and nobody else has answered. The call has to go on ringing,
  // so that the user can try again.
  hub.faults.fail(`POST /intercom/calls/${last}/answer`, 503, { error: 'The line is busy' })
  await expect(intercom.answerCall(last)).rejects.toThrow('The line is busy')
  await intercom.loadActiveCalls()
  expect(intercom.hasIncomingCall).toBe(true)
})

test('the device that has answered is in the call, even if the response was lost', async () => {
  const call = await ringAt('front-door-camera')
  // The hub carries out the request, but the tab never gets the response. `answerCall` has to find
  // out from the hub's list that it has succeeded.
  hub.faults.lose(`POST /intercom/calls/${call}/answer`)
  await intercom.answerCall(call)
  expect([intercom.isInCall, intercom.mayOpenMicrophone(call)]).toEqual([true, true])
  // The response is lost. But the hub's list shows that the door was opened, so `openDoor` returns
  // true.
  hub.faults.lose(`POST /intercom/calls/${call}/door-open`)
  expect(await intercom.openDoor(call)).toBe(true)
  await intercom.hangupCall(call)

  // All responses are lost until the connection is back. By then another user may have answered, so
  // the microphone stays off.
  const next = await ringAt('front-door-camera')
  // Keeps the real function, because the replacement has to call it: the requests reach the hub,
  // and only their responses are lost.
  const { fetch } = globalThis
  const line = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    await fetch(...request)
    throw new TypeError('Failed to fetch')
  })
  await expect(intercom.answerCall(next)).rejects.toThrow()
  line.mockRestore()
  // Stops the clock at 3000 ms or more after the tap. `findExpectedCall` allows the microphone
  // only below 3000 ms, so the tab still joins the call, but silently.
  const laterClock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3000)
  // Nothing here asks for the calls. The tab has to load them by itself once it is connected
  // again.
  await loseConnection()
  await until(() => intercom.isInCall)
  expect(intercom.mayOpenMicrophone(next)).toBe(false)
  laterClock.mockRestore()
})

test('a user who answers or calls without a connection doesn’t join another user’s call later', async () => {
  const call = await ringAt('front-door-camera')
  // Without a socket, no event can tell the tab that Jonas has answered. Only the hub's list shows
  // it.
  hub.faults.refuseSockets = true
  await loseConnection()
  // Unlike a lost response, these requests never reach the hub, so whatever happens to the call
  // afterwards is another user's doing.
  const failRequests = () =>
    vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
  const answering = failRequests()
  await expect(intercom.answerCall(call)).rejects.toThrow()
  answering.mockRestore()
  await jonas('POST', `/calls/${call}/answer`)
  // The list now shows an answered call, just as it would if this user's request had arrived. The
  // store still has to tell the two cases apart.
  await intercom.loadActiveCalls()
  expect(intercom.ongoingCall).toBeNull()
  await jonas('POST', `/calls/${call}/hangup`)

  const calling = failRequests()
  expect(await intercom.callDevice('front-door-camera')).toBeNull()
  calling.mockRestore()
  // Jonas calls the same door that this user has just tried to call, so the direction and the
  // camera alone don't show whose call it is.
  await jonas('POST', '/cameras/front-door-camera/call')
  await intercom.loadActiveCalls()
  expect(intercom.activeCall).toBeNull()
})

test('a call that has ended during a connection loss is gone after the reconnect', async () => {
  const call = await ringAt('front-door-camera')
  await intercom.answerCall(call)
  await loseConnection()
  await jonas('POST', `/calls/${call}/hangup`)
  await isFree()

  const next = await ringAt('front-door-camera')
  await intercom.answerCall(next)
  // With status 500 the hub itself has failed to hang up, so the call stays on the screen and the
  // result is false. A 502 from a proxy is treated differently, as a later test shows.
  hub.faults.fail(`POST /intercom/calls/${next}/hangup`, 500)
  expect(await intercom.hangupCall(next)).toBe(false)
  expect(intercom.isInCall).toBe(true)
})

test('a call that has ended during a connection loss is gone, even if the hub is busy at first', async () => {
  const call = await ringAt('front-door-camera')
  hub.faults.refuseSockets = true
  await loseConnection()
  await jonas('POST', `/calls/${call}/reject`)
  // The first attempt to load the calls fails, so the tab can't know yet that the call is over. As
  // sockets are refused too, only a later attempt can tell it.
  hub.faults.fail('GET /intercom/calls/active', 503)
  // The clock is replaced before the load, because the timer for the next attempt has to be a fake
  // one. Only timeouts are faked, so requests still run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    await intercom.loadActiveCalls()
    expect(intercom.hasIncomingCall).toBe(true)
    vi.advanceTimersByTime(10_000)
  } finally {
    vi.useRealTimers()
  }
  await isFree()
})

test('a call stops ringing after three minutes if the hub stays offline', async () => {
  // The fake clock has to be in place before the door rings, or the timer that ends the ringing
  // would run in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    await ringAt('front-door-camera')
    hub.faults.refuseSockets = true
    await loseConnection()
    expect(intercom.hasIncomingCall).toBe(true)
    // 180,000 ms are the three minutes. The check before this line shows that the loss of the
    // connection alone doesn't stop the ringing.
    vi.advanceTimersByTime(180_000)
    expect(intercom.activeCall).toBeNull()
  } finally {
    vi.useRealTimers()
  }
})

test('a call can be ended while the hub is out of reach, and the hub is told later', async () => {
  const call = await ringAt('front-door-camera')
  await intercom.answerCall(call)
  // Only one request fails. The result is true although the hub knows nothing yet, because the
  // user has to be able to leave the call at once.
  const lost = vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(new TypeError('Failed to fetch'))
  expect(await intercom.hangupCall(call)).toBe(true)
  lost.mockRestore()
  expect(intercom.activeCall).toBeNull()
  // The new connection gives the store a chance to send the hang-up that was lost. The call must
  // not come back on the screen meanwhile.
  await loseConnection()
  await vi.waitFor(async () => expect(await jonas('GET', '/calls/active')).toEqual([]))
  expect(intercom.activeCall).toBeNull()
})

test('while a proxy reports that the hub restarts, calls can be ended, and the hub is told later', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    for (const action of ['reject', 'hangup'] as const) {
      const call = await ringAt('front-door-camera')
      if (action === 'hangup') await intercom.answerCall(call)
      const path = `POST /intercom/calls/${call}/${action}`
      // The fault covers two attempts: the user's own and the next one. Its body is a page and not
      // JSON, so the store can't expect a readable error.
      hub.faults.fail(path, 502, '<!doctype html>', 2)
      const end = action === 'reject' ? intercom.rejectCall : intercom.hangupCall
      expect(await end(call)).toBe(true)
      // Loading the calls doesn't show the call again, and doesn't prevent the next attempt.
      await intercom.loadActiveCalls()
      // Waits for the second attempt before the clock moves on. The ten seconds then lead to the
      // third one, which the fault no longer covers.
      await until(() => hub.journal.of(path).length === 2)
      expect(intercom.activeCall).toBeNull()
      vi.advanceTimersByTime(10_000)
      await vi.waitFor(async () => expect(await jonas('GET', '/calls/active')).toEqual([]))
    }
  } finally {
    vi.useRealTimers()
  }
})

test('a call that was rejected while the hub was out of reach isn’t rejected after somebody else has answered', async () => {
  // Rejects a call while the request can't leave the tab. The hub goes on ringing, although this
  // tab no longer shows the call.
  const rejectOffline = async () => {
    const call = await ringAt('front-door-camera')
    const lost = vi
      .spyOn(globalThis, 'fetch')
      .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    expect(await intercom.rejectCall(call)).toBe(true)
    lost.mockRestore()
    return call
  }
  const answered = await rejectOffline()
  await jonas('POST', `/calls/${answered}/answer`)
  await intercom.initialize()
  // The first attempt never reached the hub, so an empty journal means that no later one was sent.
  // A late rejection would cut off Jonas, who is talking by now.
  expect(hub.journal.of(`POST /intercom/calls/${answered}/reject`)).toEqual([])
  await jonas('POST', `/calls/${answered}/hangup`)

  const ringing = await rejectOffline()
  // If the list can't be read, the store doesn't know whether the call still rings, so it must
  // hold the rejection back. The next `initialize` gets the list and sends it once.
  hub.faults.fail('GET /intercom/calls/active', 503)
  await intercom.initialize()
  expect(hub.journal.of(`POST /intercom/calls/${ringing}/reject`)).toEqual([])
  await intercom.initialize()
  await until(() => hub.journal.of(`POST /intercom/calls/${ringing}/reject`).length === 1)
  expect(intercom.activeCall).toBeNull()
})

test('after the app was closed during a call, it joins again with its microphone off, unless another tab is in the call', async () => {
  stubLocalStorage()
  // Passing a Pinia to a store function makes it the active one. The first tab's Pinia is kept so
  // that it can be made active again at the end.
  const [pinia, { accessToken }] = [getActivePinia(), useAuthStore()]
  async function openTab() {
    const tab = createPinia()
    // The new tab takes over the token, so it belongs to the same user without another sign-in.
    useAuthStore(tab).accessToken = accessToken
    const store = useIntercomStore(tab)
    await store.initialize()
    return store
  }
  const call = await ringAt('front-door-camera')
  await intercom.answerCall(call)
  // The new store finds the call's id in the shared storage and asks the other tabs. The first tab
  // still shows the call and says so, hence this one stays out.
  const second = await openTab()
  expect(second.ongoingCall).toBeNull()
  // Disposing the store also closes its channel, so this tab can't take part in later questions.
  second.$dispose()

  // While the session of the first tab is interrupted, the user can go on in another one.
  useAuthStore().leaveHub(HUB_UNREACHABLE)
  // The first tab no longer shows the call, so it doesn't reply. After waiting 500 ms in vain, the
  // third tab joins, with its microphone off because no tap is known.
  const third = await openTab()
  expect([third.ongoingCall?.id, third.mayOpenMicrophone(call)]).toEqual([call, false])
  third.$dispose()

  // This stands for closing the app. The stored id stays behind, since nobody has ended the call.
  intercom.$dispose()
  const reopened = await openTab()
  expect([reopened.ongoingCall?.id, reopened.mayOpenMicrophone(call)]).toEqual([call, false])
  reopened.$dispose()
  setActivePinia(pinia)
  vi.stubGlobal('localStorage', undefined)
})

test('after an interruption the call goes on with its microphone off, unless the user has ended it', async () => {
  const call = await ringAt('front-door-camera')
  await intercom.answerCall(call)
  // `leaveHub` returns the function with which the same session goes on.
  const continueSession = useAuthStore().leaveHub(HUB_UNREACHABLE)
  expect(intercom.activeCall).toBeNull()
  continueSession()
  await intercom.initialize()
  // The interruption itself has turned the microphone off: `trackOwnCall` watches `signOutReason`
  // and withdraws the permission at once.
  expect([intercom.ongoingCall?.id, intercom.mayOpenMicrophone(call)]).toEqual([call, false])

  // The hang-up is still on its way when the session is interrupted, and then it fails. The user's
  // wish has to outlast the interruption, or the call would be joined again.
  const release = hub.faults.hold(`POST /intercom/calls/${call}/hangup`)
  hub.faults.fail(`POST /intercom/calls/${call}/hangup`, 503)
  const ended = intercom.hangupCall(call)
  const continueAgain = useAuthStore().leaveHub(HUB_UNREACHABLE)
  release()
  await ended
  continueAgain()
  await intercom.initialize()
  expect(intercom.activeCall).toBeNull()
  // The hub is told only after the session has continued, so its list may take a moment to become
  // empty.
  await vi.waitFor(async () => expect(await jonas('GET', '/calls/active')).toEqual([]))
})

test('if the home can’t be reached just after the user has answered one door and rejected another, both are still done', async () => {
  const answered = await ringAt('front-door-camera')
  const rejected = await ringAt('garage-camera')
  const releases = [`${answered}/answer`, `${rejected}/reject`].map((path) =>
    hub.faults.hold(`POST /intercom/calls/${path}`),
  )
  // Of the two held requests, only the rejection fails. It has to be sent again later, while the
  // answer already counts.
  hub.faults.fail(`POST /intercom/calls/${rejected}/reject`, 503)
  // Both requests start before the interruption and are awaited only after it, so their responses
  // arrive while there is no session.
  const requests = [intercom.answerCall(answered), intercom.rejectCall(rejected)]
  const continueSession = useAuthStore().leaveHub(HUB_UNREACHABLE)
  releases.forEach((release) => release())
  await Promise.all(requests)
  continueSession()
  await intercom.initialize()
  expect(intercom.calls.map(({ id }) => id)).toEqual([answered])
  await vi.waitFor(async () =>
    expect(await jonas('GET', '/calls/active')).toMatchObject([{ id: answered }]),
  )
})

test('if two doors ring, the later one is shown first, and then the other one', async () => {
  const first = await ringAt('front-door-camera')
  const second = await ringAt('garage-camera')
  await intercom.rejectCall(second)
  // Rejecting the later call brings back the earlier one, which has been ringing underneath.
  await until(() => intercom.activeCall?.id === first)
  await intercom.answerCall(first)

  const third = await ringAt('garage-camera')
  // Answering a second door ends the call at the first. Only the third call is left, on the hub as
  // well as in this tab.
  await intercom.answerCall(third)
  await vi.waitFor(async () =>
    expect(await jonas('GET', '/calls/active')).toMatchObject([{ id: third }]),
  )
  expect(intercom.activeCall?.id).toBe(third)

  // The hub has ended a call without an event. The call isn't shown once another one is answered.
  // First wait for earlier requests: their responses lack this call, so the store would remove it.
  await intercom.loadActiveCalls()
  // The event is sent by hand, so the hub has no such call in its list and will never report its
  // end.
  hub.hub.emit('intercom:incoming_call', { id: 'over', cameraId: 'garage-camera' })
  await until(() => intercom.activeCall?.id === 'over')
  const last = await ringAt('front-door-camera')
  await intercom.answerCall(last)
  await until(() => intercom.activeCall?.id === last)
})

test('during a call, another door that is ringing is shown on top', async () => {
  const early = await ringAt('front-door-camera')
  const late = await ringAt('garage-camera')
  await intercom.answerCall(late)
  await until(() => intercom.hasIncomingCall)
  // `activeCall` is what the tab shows on top, here the ringing door. `ongoingCall` remains the
  // one in which the user is talking.
  expect([intercom.activeCall?.id, intercom.ongoingCall?.id]).toEqual([early, late])
  await intercom.rejectCall(early)
  await until(() => intercom.isInCall)
  await intercom.hangupCall(late)

  const mine = await ringAt('front-door-camera')
  // The other door rings while the answer is still on its way. The late response has to join the
  // call it belongs to, and not the one that is now on top.
  const release = hub.faults.hold(`POST /intercom/calls/${mine}/answer`)
  const answered = intercom.answerCall(mine)
  const other = await ringAt('garage-camera')
  release()
  await answered
  await until(() => intercom.ongoingCall?.id === mine)
  expect(intercom.activeCall?.id).toBe(other)

  // The response is lost and another door rings meanwhile: opening the door still counts as
  // successful.
  await intercom.rejectCall(other)
  const open = hub.faults.hold(`POST /intercom/calls/${mine}/door-open`)
  hub.faults.lose(`POST /intercom/calls/${mine}/door-open`)
  const opened = intercom.openDoor(mine)
  const third = await ringAt('garage-camera')
  open()
  expect(await opened).toBe(true)
  await intercom.rejectCall(third)
  await intercom.hangupCall(mine)

  const first = await ringAt('front-door-camera')
  const second = await ringAt('garage-camera')
  // The lost answer belongs to the second door, while the first still rings. The store has to look
  // for the call by what was tapped, not by what is shown.
  hub.faults.lose(`POST /intercom/calls/${second}/answer`)
  await intercom.answerCall(second)
  expect([intercom.activeCall?.id, intercom.ongoingCall?.id]).toEqual([first, second])
})

test('if the hub answers a door, all devices join, except those in another call', async () => {
  // Both steps are needed: the event only makes the tab load the doorphones again, and the new
  // value then comes from the hub's record.
  Object.assign(garage(), { sip_auto_answer: true })
  hub.hub.emit('camera:updated', { cameraId: 'garage-camera', sip_auto_answer: true })
  await until(() => intercom.hasAutoAnswer('garage-camera'))
  const call = await ringAt('garage-camera')
  await until(() => intercom.isInCall)
  // Nobody has tapped "Answer" in this tab, so it must not send sound to the door.
  expect(intercom.mayOpenMicrophone(call)).toBe(false)
  // Some hubs send the setting only in the camera's record.
  hub.faults.omit('GET /intercom/devices', 'sip_auto_answer')
  await loseConnection()
  await intercom.initialize()
  expect([intercom.activeCall?.id, intercom.isInCall]).toEqual([call, true])
  await intercom.hangupCall(call)

  const mine = await ringAt('front-door-camera')
  await intercom.answerCall(mine)
  // The garage rings here for a moment. Once the hub has answered it, the user's own call is on
  // top again, with its microphone unchanged.
  await ringAt('garage-camera')
  await until(() => intercom.activeCall?.id === mine)
  expect([intercom.isInCall, intercom.mayOpenMicrophone(mine)]).toEqual([true, true])
  // The hub's record outlives this test, so the setting is put back for those that follow.
  Object.assign(garage(), { sip_auto_answer: false })
})

test('a user can call a doorphone, unless somebody else is talking there', async () => {
  expect(intercom.onlineDevices.map(({ cameraName }) => cameraName)).toEqual([
    'Front Door',
    'Garage',
  ])
  const call = await intercom.callDevice('front-door-camera')
  expect(call).toMatchObject({ cameraName: 'Front Door', direction: 'outbound', status: 'ringing' })
  expect(intercom.hasIncomingCall).toBe(false)
  // `callDevice` returns while the door still rings. The tab is in the call only after the door
  // has picked up.
  await until(() => intercom.isInCall)
  // An outgoing call comes without a stream, so the player has to request one.
  expect(intercom.streamEndpoint).toBeNull()
  // A refused call returns null and sets `error`. It must not disturb the call that is going on.
  expect(await intercom.callDevice('front-door-camera')).toBeNull()
  expect(intercom.error).toBe('Somebody talks at this door already')
  expect(intercom.activeCall?.id).toBe(call!.id)
  await intercom.hangupCall(call!.id)

  // If the response is lost, the call is found in the hub's list.
  hub.faults.lose('POST /intercom/cameras/front-door-camera/call')
  expect(await intercom.callDevice('front-door-camera')).toMatchObject({ direction: 'outbound' })
  await until(() => intercom.isInCall)
  await intercom.hangupCall(intercom.ongoingCall!.id)

  // A call that another user has placed isn't mistaken for this user's call.
  const isAnswered = vi.fn()
  onHubEvent('intercom:call_answered', isAnswered)
  await jonas('POST', '/cameras/front-door-camera/call')
  // The door needs some time to pick up, so this waits for up to ten seconds. The event shows that
  // Jonas's call is active before this user tries the same door.
  await vi.waitFor(() => expect(isAnswered).toHaveBeenCalled(), 10_000)
  // A 504 leaves open whether the hub has placed the call. The list does hold an outgoing call at
  // this door, but it is Jonas's.
  hub.faults.fail('POST /intercom/cameras/front-door-camera/call', 504)
  expect(await intercom.callDevice('front-door-camera')).toBeNull()
  expect(intercom.ongoingCall).toBeNull()
})

test('at sign-out the store is emptied, and late responses are ignored', async () => {
  const call = await ringAt('front-door-camera')
  const release = hub.faults.hold(`POST /intercom/calls/${call}/answer`)
  const answered = intercom.answerCall(call)
  // The session ends while the answer is still on its way. Its response must not put the call
  // back, nor leave `isAnsweringCall` set for the next user.
  useAuthStore().logout()
  release()
  await answered
  expect(intercom).toMatchObject({
    activeCall: null,
    streamEndpoint: null,
    isAnsweringCall: false,
    callHistory: [],
    sipDevices: [],
  })
})

/*
 * Runs the panel's call store through calls with a fake peer connection, microphone and clock. Hub
 * events are dispatched by hand, and a spy on `emit` shows what the panel sends back. Each test
 * gets a new Pinia, so it starts idle and without a connection to the hub.
 */
import { createPinia, disposePinia, getActivePinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dispatchHubEvent } from '@/core/hubEvents'
import { useSocketStore } from '@/core/useSocketStore'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { isRinging } from '@/media/audio/callTones'
import { usePanelCallStore } from './usePanelCallStore'

/** An `RTCPeerConnection` that never gets connected. */
class FakePeer {
  localDescription = { type: 'offer', sdp: '' }
  createOffer = async () => this.localDescription
  setLocalDescription = async () => {}
  addTrack() {}
  close() {}
}
const microphone = { getTracks: () => [] }
const getUserMedia = vi.fn<() => Promise<unknown>>()
const hall = { id: 'hall', name: 'Hall', status: 'ONLINE' as const }

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('RTCPeerConnection', FakePeer)
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  // Removes the behaviour that an earlier test has set, then lets the microphone open by default.
  getUserMedia.mockReset().mockResolvedValue(microphone)
  setActivePinia(createPinia())
  Object.assign(useTouchPanelStore(), { isPanelMode: true, panelId: 'kitchen' })
})
afterEach(() => {
  // Remove the store's listeners. Otherwise this store would also react to the events of the next
  // test.
  disposePinia(getActivePinia()!)
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/**
 * Accepting a call requires `connected`, and `callPanel` throws if `emit` returns false, so both
 * must report success.
 */
function connectAndSpy() {
  useSocketStore().connected = true
  return vi.spyOn(useSocketStore(), 'emit').mockReturnValue(true)
}
/**
 * The payload has no offer, so the panel answers with null and makes no WebRTC connection.
 */
const receiveCallFrom = (fromPanelId: string) =>
  dispatchHubEvent('touch:command', { command: 'call:incoming', payload: { fromPanelId } })

test('if the microphone is refused, the call goes on ringing and can still be answered', async () => {
  const send = connectAndSpy()
  const calls = usePanelCallStore()
  receiveCallFrom('hall')
  // Only the first attempt is refused. The second gets the default microphone.
  getUserMedia.mockRejectedValueOnce(new Error('Refused'))
  await expect(calls.acceptCall()).rejects.toThrow('Refused')
  expect(calls.callState).toBe('incoming')
  await calls.acceptCall()
  expect(calls.callState).toBe('active')
  expect(send).toHaveBeenCalledWith('touch:call:answer', { toPanelId: 'hall', answer: null })
})

test('an incoming or outgoing call that nobody answers ends after two minutes', async () => {
  const send = connectAndSpy()
  const calls = usePanelCallStore()
  for (const startCall of [() => receiveCallFrom('hall'), () => calls.callPanel(hall)]) {
    await startCall()
    expect(calls.callState).not.toBe('idle')
    // An incoming call is idle after this step, whereas an outgoing one is `ended` until its
    // message closes.
    await vi.advanceTimersByTimeAsync(120_000)
    // If this panel has placed the call, it first shows "Not answered" for two seconds.
    await vi.advanceTimersByTimeAsync(2000)
    expect(calls.callState).toBe('idle')
    expect(send).toHaveBeenLastCalledWith('touch:call:end', { toPanelId: 'hall' })
  }
})

test('during a call, a second caller is rejected without a ring', async () => {
  const send = connectAndSpy()
  const calls = usePanelCallStore()
  receiveCallFrom('hall')
  // The first call is still ringing, not active, so it is declined and the new caller takes its
  // place.
  receiveCallFrom('bedroom')
  expect(send).toHaveBeenLastCalledWith('touch:call:end', { toPanelId: 'hall' })
  await calls.acceptCall()
  // Now a call is active, so the new caller is turned away and the call with the bedroom stays.
  receiveCallFrom('hall')
  expect(send).toHaveBeenLastCalledWith('touch:call:end', { toPanelId: 'hall' })
  expect([calls.activeCallPeerId, isRinging.value]).toEqual(['bedroom', false])
  calls.endCall()
  expect(send).toHaveBeenLastCalledWith('touch:call:end', { toPanelId: 'bedroom' })
})

test('without a connection to the hub, a call fails with a message', async () => {
  const calls = usePanelCallStore()
  receiveCallFrom('hall')
  await expect(calls.acceptCall()).rejects.toThrow("The hub can't be reached")
  expect(calls.callState).toBe('incoming')
  // The connection is checked before the microphone is opened, so it can't stay open while the
  // call rings.
  expect(getUserMedia).not.toHaveBeenCalled()
  // End the ringing call first, because `callPanel` returns without an error unless the panel is
  // idle.
  calls.endCall()
  await expect(calls.callPanel(hall)).rejects.toThrow("The hub can't be reached")
  expect(calls.callState).toBe('idle')
})

/*
 * Drives the assistant's store from outside: the tests dispatch hub events, call the store or
 * mount its components, then compare the state and the names of the events that were sent. Before
 * each test there is a new Pinia, an empty `localStorage`, fake timers and a socket whose `emit`
 * only notes the event's name. Time therefore passes only when a test advances it. The tests of
 * recordings also replace the microphone, so what they check is when the hub is told of a start
 * and a stop. Talks, hub links and the session are driven through their own modules.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startTalk } from '@/calls/talks'
import { loadRuntimeConfig } from '@/core/runtimeConfig'
import { dispatchHubEvent, setHubLink } from '@/core/hubEvents'
import { endSession } from '@/core/session'
import { useSocketStore } from '@/core/useSocketStore'
import AgentComposer from './AgentComposer.vue'
import { fetchAgentConfig } from './hubAgentConfig'
import MicButton from './MicButton.vue'
import { useAgentStore } from './useAgentStore'
import { AudioRecorder } from './voice/AudioRecorder'
import { wakeWordStreamer } from './voice/WakeWordStreamer'

/**
 * Decides whether the replaced `emit` succeeds. It is separate from the socket store's
 * `connected`, which `startListening` checks first.
 */
let online: boolean
let sentEvents: string[]
let agent: ReturnType<typeof useAgentStore>

const chatTexts = () => agent.messages.map(({ content }) => content)
/**
 * The text also serves as the message's id, so responses in one test should differ in their text.
 */
const sendResponse = (content: string) =>
  dispatchHubEvent('agent:response', { message: { id: content, role: 'assistant', content } })

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  // This comes before the store is created, so that the timers it starts are fake as well.
  vi.useFakeTimers()
  localStorage.clear()
  setActivePinia(createPinia())
  await loadRuntimeConfig()
  online = true
  sentEvents = []
  const socket = useSocketStore()
  // The return value matters: `pushToTalk` takes `false` to mean that the hub didn't get the
  // event. Payloads aren't kept.
  socket.emit = (event: string) => {
    if (online) sentEvents.push(event)
    return online
  }
  agent = useAgentStore()
})
afterEach(() => {
  // The session ends while the store still exists. `$dispose` then stops the store's watchers, so
  // they don't react to what the next test does.
  endSession()
  agent.$dispose()
  vi.useRealTimers()
})

test('a request without a response times out after 45 s, and its timeout doesn’t end a later request', async () => {
  agent.sendMessage('Is the door locked?')
  await vi.advanceTimersByTimeAsync(40_000)
  // A response without a message doesn't answer the request, so the store goes on waiting.
  dispatchHubEvent('agent:response', {})
  expect(agent.isProcessing).toBe(true)
  sendResponse('Yes.')
  expect(agent.isProcessing).toBe(false)

  agent.sendMessage('And the garage?')
  // The first request's timeout would have been due 5 s after its answer. At 44 s the second
  // request is still open, so that timeout didn't end it; its own comes one second later.
  await vi.advanceTimersByTimeAsync(44_000)
  expect(agent.isProcessing).toBe(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(agent.isProcessing).toBe(false)
  expect(chatTexts()).toEqual([
    'Is the door locked?',
    'Yes.',
    'And the garage?',
    'Request timed out. Please try again.',
  ])

  // During a spoken request, the hub sets `isProcessing` by the event `agent:typing`. If the hub
  // never resets it, the timeout does.
  dispatchHubEvent('agent:typing', { isTyping: true })
  await vi.advanceTimersByTimeAsync(45_000)
  expect(agent.isProcessing).toBe(false)
})

test('without a connection a message isn’t sent, and the chat shows why', async () => {
  online = false
  expect(agent.sendMessage('Lights off')).toBe(false)
  expect(chatTexts()).toEqual(['Not connected to server. Please refresh the page.'])
  expect(agent.isProcessing).toBe(false)

  // This fails before anything is emitted, because `connected` is still false in the new socket
  // store.
  await agent.startListening()
  expect(agent.recordingError).toBe('Not connected to server')
  // A connection to the hub makes the earlier error obsolete, so `pushToTalk` clears it.
  setHubLink('socket', true)
  expect(agent.recordingError).toBeNull()
})

test('the typed text is shared by all chat fields, and cleared when the user signs out', () => {
  const open = () => mount(AgentComposer, { props: { placeholder: 'Ask Yavo...' } })
  // Each call mounts a new field, so the text it reads can't come from the state of an earlier
  // component.
  const typed = () => open().get('textarea').element.value
  const folded = open()
  void folded.get('textarea').setValue('Is the door')
  folded.unmount()
  expect(typed()).toBe('Is the door')
  endSession()
  expect(typed()).toBe('')
})

test('the hub’s errors and conversations are shown, and cleared when the user signs out', () => {
  dispatchHubEvent('agent:typing', { isTyping: true })
  dispatchHubEvent('agent:error', { error: 'No model' })
  expect([chatTexts(), agent.isProcessing]).toEqual([['Error: No model'], false])
  const conversation = { id: 'c', messages: [{ id: 'm', role: 'user', content: 'Earlier' }] }
  dispatchHubEvent('agent:conversation', { conversation })
  // The conversation replaces the chat: the error message from before is gone.
  expect(chatTexts()).toEqual(['Earlier'])
  endSession()
  expect([agent.hasMessages, agent.currentConversation]).toEqual([false, null])
})

test('the provider’s API key is neither read from old settings on this device nor stored again', () => {
  // The stored record is deliberately odd: it has a key that must not survive, and a number where
  // `enabled` should be a boolean.
  localStorage.agentConfig = JSON.stringify({ geminiApiKey: 'secret', language: 'sl', enabled: 1 })
  agent.loadConfig()
  agent.updateConfig({ autoListen: true })
  expect(agent.config).toMatchObject({ language: 'sl', enabled: true, autoListen: true })
  expect(localStorage.agentConfig).not.toContain('secret')
})

test('the overlay of a spoken request disappears even if the hub never reports its end', async () => {
  dispatchHubEvent('agent:wakeword:detected', {})
  expect([agent.wakeWordDetected, agent.wakeWordListening]).toEqual([true, true])
  // The sign of detection disappears after 2 s, while listening goes on until the hub reports the
  // next step.
  await vi.advanceTimersByTimeAsync(2000)
  expect([agent.wakeWordDetected, agent.wakeWordListening]).toEqual([false, true])
  dispatchHubEvent('agent:wakeword:processing')
  expect([agent.wakeWordListening, agent.wakeWordProcessing]).toEqual([false, true])
  await vi.advanceTimersByTimeAsync(45_000)
  expect(agent.wakeWordProcessing).toBe(false)
})

test('the wake word is started once the connection is there, and switched off if the microphone is denied', async () => {
  // The refusal is emitted while `start` is still running, as if the browser had denied access at
  // once.
  const start = vi.spyOn(wakeWordStreamer, 'start').mockImplementation(async () => {
    wakeWordStreamer.emit('permission-denied')
  })
  await agent.enableWakeWord()
  // Without a connection only the wish is stored; the streamer isn't started yet.
  expect([start.mock.calls.length, localStorage.wakeWordEnabled]).toEqual([0, 'true'])
  useSocketStore().connected = true
  // Advancing by 0 ms lets the watchers and promises run that react to the connection.
  await vi.advanceTimersByTimeAsync(0)
  expect(start).toHaveBeenCalledOnce()
  expect([agent.wakeWordEnabled, agent.wakeWordActive]).toEqual([false, false])
  expect(localStorage.wakeWordEnabled).toBe('false')
})

/**
 * Replaces what needs a real microphone. As `isSupported` now returns true, the real
 * `getBestMimeType` would go on to use `MediaRecorder`, which a test environment may lack. The
 * replaced `startRecording` never sets `isRecording`, so the real `cancelRecording` returns at
 * once.
 */
function openMicrophone() {
  useSocketStore().connected = true
  vi.spyOn(AudioRecorder, 'isSupported').mockReturnValue(true)
  vi.spyOn(AudioRecorder.prototype, 'getBestMimeType').mockReturnValue('audio/webm')
  return vi.spyOn(AudioRecorder.prototype, 'startRecording').mockResolvedValue()
}

test('a cancelled or interrupted recording is never carried out', async () => {
  const start = openMicrophone()
  vi.spyOn(AudioRecorder.prototype, 'stopRecording').mockResolvedValue(null)
  const cancel = vi.spyOn(AudioRecorder.prototype, 'cancelRecording')
  // Starts a recording, ends it in the given way and waits for the 200 ms that `stopListening`
  // adds for the last syllable. `splice(0)` returns the sent events and empties the list, so each
  // case begins with none.
  const speak = async (end: () => unknown) => {
    await agent.startListening()
    end()
    await vi.advanceTimersByTimeAsync(200)
    return sentEvents.splice(0)
  }
  expect(await speak(agent.stopListening)).toEqual(['agent:voice:start', 'agent:voice:stop'])

  // Signing out right after speaking cancels the request.
  const signOut = () => {
    // Not awaited, so that the session ends during those 200 ms. `giveUp` then raises its counter,
    // and `stopListening` sees the difference and sends no stop.
    void agent.stopListening()
    endSession()
  }
  expect(await speak(signOut)).toEqual(['agent:voice:start'])

  // After a lost connection the hub has only a part of the recording. So `agent:voice:stop` isn't
  // sent, because the hub would then carry out the incomplete request.
  const breakOff = () => {
    setHubLink('socket', true)
    void agent.stopListening()
  }
  expect(await speak(breakOff)).toEqual(['agent:voice:start'])
  expect(agent.recordingError).toBe('Connection lost. Please try again.')

  let hangUp = () => {}
  // The watcher on `isTalking` is synchronous, so the recording is given up as soon as the talk
  // starts.
  expect(await speak(() => (hangUp = startTalk(() => {})))).toEqual(['agent:voice:start'])
  expect(agent.isListening).toBe(false)
  hangUp()

  // The cases above have cancelled recordings too; only the calls from here on should count.
  cancel.mockClear()
  // `pushToTalk` creates its recorder once and reuses it, so the object of the first call is also
  // the one that records now.
  const [recorder] = start.mock.contexts as AudioRecorder[]
  expect(await speak(() => recorder!.emit('error', new Error('Unplugged')))).toEqual([
    'agent:voice:start',
  ])
  expect([agent.isListening, agent.recordingError]).toEqual([false, 'Unplugged'])
  expect(cancel).toHaveBeenCalledOnce()
})

test('a recording ends when its button disappears, and after a minute at the latest', async () => {
  const start = openMicrophone()
  // Replaced further down by the function that resolves the pending microphone request.
  let grant = () => {}
  const press = async () => {
    const button = mount(MicButton)
    await button.trigger('click')
    return button
  }

  const other = mount(MicButton)
  const button = await press()
  // This button didn't start the recording, so its removal must not end it.
  other.unmount()
  expect([agent.isListening, sentEvents]).toEqual([true, ['agent:voice:start']])
  button.unmount()
  expect([agent.isListening, sentEvents.splice(0)]).toEqual([false, ['agent:voice:start']])

  await press()
  await vi.advanceTimersByTimeAsync(59_000)
  expect(agent.isListening).toBe(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect([agent.isListening, sentEvents.splice(0)]).toEqual([false, ['agent:voice:start']])
  expect(agent.recordingError).toContain('Nothing was sent')

  // If the user leaves while the browser asks for permission, nothing is recorded.
  start.mockReturnValue(new Promise((resolve) => (grant = resolve)))
  const asking = await press()
  // The button goes while `startRecording` is still pending. Once it resolves, `startListening`
  // finds that nobody wants the recording any more, and cancels before sending
  // `agent:voice:start`.
  asking.unmount()
  grant()
  await vi.advanceTimersByTimeAsync(0)
  expect([agent.isListening, sentEvents]).toEqual([false, []])

  // A recording that wasn't started by the button goes on when the button disappears.
  start.mockResolvedValue()
  await agent.startListening()
  mount(MicButton).unmount()
  expect(agent.isListening).toBe(true)
})

test('other fields than the settings are dropped from the hub’s response', async () => {
  // `id` and `enabled` aren't among the hub's settings and must vanish; the settings missing here
  // are filled from the defaults.
  const record = { id: 4, enabled: false, language: 'sl', voiceEnabled: true }
  vi.stubGlobal('fetch', async () => Response.json(record))
  expect(await fetchAgentConfig()).toEqual({
    geminiApiKey: '',
    language: 'sl',
    voiceEnabled: true,
    ttsVoice: 'en_US-lessac-medium',
    wakeWord: 'hey_yavo',
    autoListen: true,
    confirmActions: true,
  })
  vi.unstubAllGlobals()
})

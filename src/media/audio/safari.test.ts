/*
 * Checks that a touch unlocks sound in advance, and that the audio session fits what is in use.
 * `touch` sets `isTouched` only while the event is dispatched, so a fake context is unlocked only
 * if a handler calls `resume` synchronously. `contexts` collects the contexts created during the
 * current test.
 */
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { lazyAudioContext } from './context'
import { closeMicrophone, openMicrophone } from './microphone'
import { beginAudioUse, unlockByTouch } from './safari'

/**
 * Imitates Safari: the first start of a context has to happen during a touch. After that, the
 * context can also be started without a touch.
 */
class LockedAudioContext {
  state = 'suspended'
  private isUnlocked = false
  private waiting: (() => void)[] = []
  constructor() {
    contexts.push(this)
  }
  async resume() {
    this.isUnlocked ||= isTouched
    // A start without a touch stays pending until a later call of `resume` succeeds and releases
    // it.
    if (!this.isUnlocked) await new Promise<void>((resolve) => this.waiting.push(resolve))
    this.state = 'running'
    this.waiting.splice(0).forEach((resolve) => resolve())
  }
  async suspend() {
    this.state = 'suspended'
  }
}

let contexts: LockedAudioContext[] = []
let isTouched = false

/**
 * With `isAccepted` false, the event arrives but doesn't count as a touch that may start sound.
 */
async function touch(event: string, isAccepted = true) {
  isTouched = isAccepted
  window.dispatchEvent(new Event(event))
  isTouched = false
  await flushPromises()
}
const states = () => contexts.map(({ state }) => state)

beforeEach(() => {
  contexts = []
  vi.stubGlobal('AudioContext', LockedAudioContext)
})

test('after one touch, later sounds start by themselves, and no context keeps running without a sound', async () => {
  const [ring, answer] = [lazyAudioContext(), lazyAudioContext()]
  await touch('pointerup', false)
  expect(states()).toEqual(['suspended', 'suspended'])
  await touch('click')
  await touch('click')
  // The first click unlocked both contexts, but no sound had been requested, so they were
  // suspended again. The second click must not wake them.
  expect(states()).toEqual(['suspended', 'suspended'])
  // This context was unlocked by the click, so it now starts without a touch.
  ring()
  await flushPromises()
  expect(states()).toEqual(['running', 'suspended'])
  answer()
  await flushPromises()
  expect(states()).toEqual(['running', 'running'])
})

test('a sound that was requested before the first touch starts with it', async () => {
  lazyAudioContext()()
  expect(states()).toEqual(['suspended'])
  await touch('click')
  expect(states()).toEqual(['running'])
})

test('in other browsers than Safari, nothing is unlocked in advance', async () => {
  const vendor = vi.spyOn(navigator, 'vendor', 'get').mockReturnValue('Google Inc.')
  const unlock = vi.fn()
  unlockByTouch(unlock)
  await touch('click')
  expect(unlock).not.toHaveBeenCalled()
  vendor.mockRestore()
})

test('a touch makes the voice speak only one empty text, because WebKit on Linux freezes after two', async () => {
  const speak = vi.fn()
  vi.stubGlobal('speechSynthesis', { speak })
  vi.stubGlobal('SpeechSynthesisUtterance', class {})
  // Import the module only now, so that it finds the fake speech objects from the moment it loads.
  await import('./speech')
  await touch('pointerup')
  await touch('click')
  expect(speak).toHaveBeenCalledOnce()
})

test('an alarm can be heard on a muted iPhone, except while a microphone is open', async () => {
  const audioSession = { type: 'auto' }
  const stream = { getTracks: () => [] } as unknown as MediaStream
  const getUserMedia = vi.fn().mockResolvedValueOnce(stream).mockRejectedValue(new Error('Refused'))
  Object.assign(navigator, { audioSession, mediaDevices: { getUserMedia } })
  const endAlarm = beginAudioUse('alarm')
  expect(audioSession.type).toBe('playback')
  const opening = openMicrophone()
  // The session changes before the browser has answered, because `openMicrophone` registers its
  // use before it asks for the microphone.
  expect(audioSession.type).toBe('auto')
  closeMicrophone(await opening)
  expect(audioSession.type).toBe('playback')
  // A refused microphone must end its use too, otherwise the session would stay at `auto` and the
  // alarm would be silenced.
  await expect(openMicrophone()).rejects.toThrow('Refused')
  expect(audioSession.type).toBe('playback')
  endAlarm()
  expect(audioSession.type).toBe('auto')
})

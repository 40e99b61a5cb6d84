// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useSocketStore } from '@/core/useSocketStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useMessageDraft } from './useMessageDraft'
import { sendConfirmed } from './sendConfirmed'
import { usePeopleStore } from './usePeopleStore'

const ANA = 'anna-with-ana-maria'
const messages = `GET /people/conversations/${ANA}/messages`

runHub()
beforeEach(async () => {
  await signIn()
  // The tests need the store's conversations, which may arrive some time after signing in.
  await vi.waitFor(() => expect(usePeopleStore().conversations).toHaveLength(4))
})
afterEach(() => {
  // A test that fails while the timers are faked would otherwise pass them on to the next test.
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Simulates a lost connection that the client hasn't noticed yet: sending seems to work, but
 * nothing arrives.
 */
const loseSent = () => vi.spyOn(useSocketStore(), 'emit').mockReturnValue(true)
/**
 * Sending first waits for the messages to be read, so `emit` is called only some time after
 * `send`.
 */
const wasSent = (lost: ReturnType<typeof loseSent>) =>
  vi.waitFor(() => expect(lost).toHaveBeenCalledWith('people:chat:message', expect.anything()))

/**
 * Gives each message a new id, because `sendConfirmed` compares ids: a repeated one would count as
 * an old message.
 */
let count = 0
const receiveMessage = (content: string, senderId = 'anna') =>
  hub.hub.emit('people:message', {
    id: `arrived-${++count}`,
    conversationId: ANA,
    senderId,
    type: 'text',
    content,
    createdAt: new Date().toISOString(),
  })
const contents = () =>
  usePeopleStore()
    .messages.get(ANA)
    ?.map(({ content }) => content)

function writeMessage(text: string) {
  const draft = useMessageDraft('ana-maria', (words, late) => sendConfirmed(ANA, words, late))
  draft.draft.value = text
  return draft
}

test('a message is pending until it comes back itself, not another one with the same text', async () => {
  const own = usePeopleStore()
  await own.readMessages(ANA)
  receiveMessage('Home at six')
  await vi.waitFor(() => expect(contents()).toContain('Home at six'))
  const older = own.messages.get(ANA)!
  // Without the local copy, the older message has to come from the hub's answer, and its id must
  // still end up in `oldMessageIds`.
  own.messages.delete(ANA)
  hub.faults.fail(messages, 200, older.toReversed(), 2)

  const lost = loseSent()
  const { draft, isSending, send } = writeMessage('Home at six')
  const sending = send('Home at six')
  await own.fetchMessages(ANA)
  await wasSent(lost)
  receiveMessage('Home at six', 'ana-maria')
  // Serves as a marker: once it shows, the event before it has been handled too, so the check
  // below isn't made too early.
  receiveMessage('Something else')
  await vi.waitFor(() => expect(contents()).toContain('Something else'))
  expect([draft.value, isSending.value]).toEqual(['Home at six', true])
  receiveMessage('Home at six')
  await sending
  expect(draft.value).toBe('')
})

test('a message that arrives after its timeout clears the field, and isn’t sent twice', async () => {
  const lost = loseSent()
  const { draft, failure, send } = writeMessage('Buy bread')
  const giveUp = async () => {
    // The clock is faked only when `emit` is called. The read before it has finished on real
    // timers by then, and the next timeout is the one that waits for the arrival, which the 10,000
    // ms below run out exactly.
    lost.mockImplementationOnce(() => {
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
      return true
    })
    const sending = send('Buy bread')
    await vi.waitFor(() => expect(vi.isFakeTimers()).toBe(true))
    vi.advanceTimersByTime(10_000)
    vi.useRealTimers()
    await sending
    expect(failure.value).toContain('Not sent')
    expect(draft.value).toBe('Buy bread')
  }
  await giveUp()
  receiveMessage('Buy bread')
  await vi.waitFor(() => expect([draft.value, failure.value]).toEqual(['', '']))

  // The first message has arrived, so the same text is now a new message and not a retry. This time
  // no event reports that the message has arrived, but the list of messages contains it.
  draft.value = 'Buy bread'
  await giveUp()
  lost.mockClear()
  // The retry keeps the ids noted at the first attempt. 'unheard' isn't among them, so it counts
  // as the arrival. Ids noted afresh would include it, and the text would be sent again.
  hub.faults.fail(messages, 200, [{ id: 'unheard', senderId: 'anna', content: 'Buy bread' }])
  await send('Buy bread')
  expect([draft.value, failure.value]).toEqual(['', ''])
  expect(lost).not.toHaveBeenCalled()
})

test('nothing is sent to a conversation that can’t be loaded, and the reason is shown', async () => {
  const lost = loseSent()
  hub.faults.fail(messages, 403, { error: 'You have left this chat' })
  const { draft, failure, send } = writeMessage('Hello')
  // The failed read ends the attempt before `sendMessage` is reached, and the text stays in the
  // field.
  await send('Hello')
  expect([draft.value, failure.value]).toEqual(['Hello', 'Not sent: You have left this chat'])
  expect(lost).not.toHaveBeenCalled()
})

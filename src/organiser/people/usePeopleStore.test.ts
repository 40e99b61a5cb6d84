// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useSocketStore } from '@/core/useSocketStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { usePeopleStore } from './usePeopleStore'

/**
 * One store serves all the tests, so what a test leaves in it stays until the session ends or
 * newer data replaces it.
 */
let people: ReturnType<typeof usePeopleStore>
let count = 0

const ANA = 'anna-with-ana-maria'
const JONAS = 'anna-with-jonas'

/**
 * Each call gets a new id, because the store drops a message whose id it already holds. The
 * growing offset makes later calls newer, so their conversation sorts to the top. `more` comes
 * last and can replace any field.
 */
const receiveMessage = (senderId: string, conversationId: string, more = {}) =>
  hub.hub.emit('people:message', {
    id: `pushed-${++count}`,
    conversationId,
    senderId,
    type: 'text',
    content: 'Hello',
    createdAt: new Date(Date.now() + count).toISOString(),
    ...more,
  })
/**
 * Undefined if the conversation isn't in the list, which is different from a count of 0.
 */
const unreadCountOf = (id: string) =>
  people.conversations.find((item) => item.id === id)?.unreadCount
/**
 * Undefined if nothing is stored for the conversation. A deleted message appears as null.
 */
const contents = (id: string) => people.messages.get(id)?.map(({ content }) => content)

runHub()
beforeAll(() => {
  people = usePeopleStore()
})
// The conversations load asynchronously after the sign-in. Without this wait, a pushed message
// could find an empty list and cause a reload instead of raising a count.
beforeEach(async () => {
  await signIn()
  await vi.waitFor(() => expect(people.conversations).toHaveLength(4))
})

test('new messages count as unread, except the user’s own and those in the open conversation', async () => {
  // The 3 are two unread messages in `ANA` and one in `JONAS`.
  expect(people.unreadTotal).toBe(3)
  receiveMessage('jonas', JONAS)
  await vi.waitFor(() => expect(people.unreadTotal).toBe(4))
  expect(people.conversations[0]?.id).toBe(JONAS)
  expect(people.conversations[0]?.lastMessage?.content).toBe('Hello')

  // The user's own message moves the conversation to the top but leaves its count at 2.
  receiveMessage('anna', ANA)
  await vi.waitFor(() => expect(people.conversations[0]?.id).toBe(ANA))
  expect(unreadCountOf(ANA)).toBe(2)

  // Joining sets the count to 0. No page is fetched here, so the two active messages are the
  // user's own one above and the next one.
  people.joinConversation(ANA)
  receiveMessage('ana-maria', ANA)
  await vi.waitFor(() => expect(people.activeMessages).toHaveLength(2))
  expect(unreadCountOf(ANA)).toBe(0)
  // Leaving doesn't reset `activeConversationId`, yet the next message counts again, because
  // counting depends on the joined conversation alone.
  people.leaveConversation(ANA)
  receiveMessage('ana-maria', ANA)
  await vi.waitFor(() => expect(unreadCountOf(ANA)).toBe(1))

  useAuthStore().logout()
  expect([people.unreadTotal, people.messages.size, people.activeConversationId]).toEqual([
    0,
    0,
    null,
  ])
})

test('a conversation that was read on another device is no longer unread here', async () => {
  const read = (userId: string) =>
    hub.hub.emitTo('user:anna', 'people:read', {
      conversationId: JONAS,
      userId,
      timestamp: new Date().toISOString(),
    })
  receiveMessage('jonas', JONAS)
  // Jonas's own reading must not reset the user's count. It goes 1, 2, 3; a reset here would leave
  // it at 1 after the next message.
  read('jonas')
  receiveMessage('jonas', JONAS)
  await vi.waitFor(() => expect(people.messages.get(JONAS)?.length).toBeGreaterThan(1))
  expect(unreadCountOf(JONAS)).toBeGreaterThan(1)
  read('anna')
  await vi.waitFor(() => expect(unreadCountOf(JONAS)).toBe(0))
})

test('a conversation that another user starts is added to the list', async () => {
  const reads = () => hub.journal.of('GET /people/conversations').length
  // Taken before the message, so that only the reload it causes is counted. The message itself is
  // stored without waiting for that reload.
  const before = reads()
  receiveMessage('tomaz', 'a-new-one')
  await vi.waitFor(() => expect(reads()).toBe(before + 1))
  expect(contents('a-new-one')).toEqual(['Hello'])
})

test('a new member of the household is added to the people with their first message', async () => {
  await people.fetchPeople()
  // Gerda is added after the people were loaded, so she can only get into the list by another
  // load. `ANA` is a known conversation, so only the sender is new.
  hub.home.users.push({ ...hub.home.users[1]!, id: 'gerda', name: 'Gerda Schmidt' })
  receiveMessage('gerda', ANA)
  await vi.waitFor(() => expect(people.people.map(({ userId }) => userId)).toContain('gerda'))
})

test('the place shown for a person is updated when they enter or leave a zone', async () => {
  await signIn('jonas@home.example')
  await people.fetchPeople()
  const place = () =>
    people.people.find(({ userId }) => userId === 'jonas')?.presenceStatus?.zoneName
  expect(place()).toBe('School')
  const atHome = { latitude: 46.0569, longitude: 14.5058, accuracy: 5 }
  await apiSend('POST', '/presence/location', { deviceId: 'phone-jonas-1', ...atHome })
  await vi.waitFor(() => expect(place()).toBe('Home'))
})

test('a message that arrives while a page is loading is neither lost nor shown twice', async () => {
  hub.faults.delay(`GET /people/conversations/${JONAS}/messages`, 150)
  const reading = people.fetchMessages(JONAS)
  // This arrives while the response is delayed. `fetchMessages` returns just the page, hence one
  // message, while the store appends the pushed one after it.
  receiveMessage('jonas', JONAS, { content: 'Found it' })
  expect(await reading).toHaveLength(1)
  const question = 'Which switch is for the light on the terrace?'
  expect(contents(JONAS)).toEqual([question, 'Found it'])
  // This id belongs to the message that was fetched, so the store ignores it. Waiting for
  // "Thanks", which is sent later, shows that the repeat has been handled by then.
  receiveMessage('jonas', JONAS, { id: `${JONAS}-0`, content: question })
  receiveMessage('jonas', JONAS, { content: 'Thanks' })
  await vi.waitFor(() => expect(contents(JONAS)).toEqual([question, 'Found it', 'Thanks']))

  // A failed request gives an empty result but leaves the three loaded messages in place.
  hub.faults.fail(`GET /people/conversations/${JONAS}/messages`, 500)
  expect(await people.fetchMessages(JONAS)).toEqual([])
  expect(contents(JONAS)).toHaveLength(3)
})

test('events edit, delete and clear messages', async () => {
  await people.fetchMessages(ANA)
  const [first, second] = people.messages.get(ANA)!
  hub.hub.emit('people:message:edited', { ...first, content: 'Any news?' })
  hub.hub.emit('people:message:deleted', { conversationId: ANA, messageId: second!.id })
  // An event for a conversation that isn't loaded must change nothing and must not stop later
  // events.
  hub.hub.emit('people:message:deleted', { conversationId: 'unknown', messageId: 'x' })
  await vi.waitFor(() => expect(contents(ANA)?.slice(0, 2)).toEqual(['Any news?', null]))
  // The newest message is also held as the conversation's `lastMessage`, so a deletion has to
  // change both.
  const newest = people.messages.get(ANA)!.at(-1)!
  hub.hub.emit('people:message:deleted', { conversationId: ANA, messageId: newest.id })
  await vi.waitFor(() => expect(contents(ANA)?.at(-1)).toBeNull())
  const list = people.conversations.find(({ id }) => id === ANA)
  expect(list?.lastMessage?.content).toBeNull()

  expect(await people.clearMessages(ANA)).toBe(true)
  expect([contents(ANA), unreadCountOf(ANA)]).toEqual([[], 0])
  // If the hub refuses, nothing is cleared here, and the unread message still counts.
  hub.faults.fail(`DELETE /people/conversations/${JONAS}/messages`, 403)
  expect(await people.clearMessages(JONAS)).toBe(false)
  expect(unreadCountOf(JONAS)).toBe(1)
})

test('a status that was set without a connection is sent after the reconnect', async () => {
  await people.fetchPeople()
  // Set before the sockets are dropped, otherwise the client could reconnect at once.
  hub.faults.refuseSockets = true
  hub.dropSockets()
  await vi.waitFor(() => expect(useSocketStore().connected).toBe(false))
  people.setMyStatus('dnd')
  expect([people.myStatus, people.sendMessage(ANA, 'Hello')]).toEqual(['dnd', false])
  hub.faults.refuseSockets = false
  // The longer limit leaves time for the reconnect, since `vi.waitFor` gives up after one second
  // by default.
  await vi.waitFor(
    () => expect(people.people.find(({ userId }) => userId === 'anna')?.status).toBe('dnd'),
    5000,
  )
})

test('a status event during the loading of the people isn’t undone by the older response', async () => {
  await people.fetchPeople()
  const statusOf = (id: string) => people.people.find(({ userId }) => userId === id)?.status
  const before = statusOf('jonas')
  // With status 200 this sets the body of a successful response: the people as they are before the
  // event, with Jonas online.
  hub.faults.fail('GET /people', 200, people.people)
  const answer = hub.faults.hold('GET /people')
  const reading = people.fetchPeople()
  hub.hub.emit('people:status', { userId: 'jonas', status: 'away' })
  // The event must be handled before the response is released. Otherwise it could arrive last, and
  // the test would pass even if the response had undone it.
  await vi.waitFor(() => expect(statusOf('jonas')).toBe('away'))
  answer()
  await reading
  expect([before, statusOf('jonas')]).toEqual(['online', 'away'])
})

test('the user’s own status is the hub’s, until another one is set here', async () => {
  await signIn('milena@home.example')
  await people.fetchPeople()
  expect(people.myStatus).toBe('dnd')
  people.setMyStatus('away')
  expect(people.myStatus).toBe('away')
})

test('an invalid record doesn’t prevent the others from being shown', async () => {
  const chat = { id: 'odd', participants: [null, { userId: 'eva' }] }
  hub.faults.fail('GET /people/conversations', 200, [null, { id: 'bare' }, chat, 'text'])
  hub.faults.fail('GET /people', 200, [null, { userId: 'eva', username: 7, fullName: {} }, {}])
  await Promise.all([people.fetchConversations(), people.fetchPeople()])
  // The null and the text are dropped. "bare" gets an empty list of participants, and "odd" keeps
  // one of its two.
  expect(people.conversations.map(({ participants }) => participants.length)).toEqual([0, 1])
  // The number 7 becomes text, the object becomes an empty name, and the missing status becomes
  // offline. The record without a `userId` is dropped.
  expect(people.people).toEqual([{ userId: 'eva', username: '7', fullName: '', status: 'offline' }])
  expect(people.unreadTotal).toBe(0)
  await people.fetchConversations()
})

// @vitest-environment node
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useAuthStore } from '@/core/useAuthStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { notificationsApi } from './notificationsApi'
import { useNotificationsStore } from './useNotificationsStore'

let store: ReturnType<typeof useNotificationsStore>
/** How many unread notifications the hub has before the test. */
let unread: number

runHub()
beforeAll(() => {
  // One store serves all tests in this file, so each test has to begin with a fresh sign-in.
  store = useNotificationsStore()
})
beforeEach(async () => {
  await signIn()
  // Wait until the existing notifications are known, before the test sends new ones.
  await vi.waitFor(() => expect(hub.journal.of('GET /notifications/unread-count')).toHaveLength(1))
  await store.updateUnreadCount()
  unread = store.unreadCount
  // From here on the journal holds only requests of the test itself, which lets tests count them
  // exactly.
  hub.journal.clear()
})

const push = (payload: object) => hub.hub.emit('notification', payload)
const arrived = (count: number) => vi.waitFor(() => expect(store.notifications).toHaveLength(count))

test('a live notification is added once, at the top and unread, with its missing fields filled in', async () => {
  // Three events give two entries: the second has the id of the first and is dropped. The is_read
  // of the event is ignored, and the entry without an id is given one.
  push({ notification_id: 'one', type: 'automation', title: 'Awning', is_read: true })
  push({ notification_id: 'one', title: 'Awning again' })
  push({ title: 'Something' })
  await arrived(2)
  expect(store.notifications).toMatchObject([
    { notification_type: 'info', title: 'Something', notification_id: expect.stringMatching(/./) },
    { notification_type: 'automation', title: 'Awning', is_read: false, user_id: '' },
  ])
  expect(store.unreadCount).toBe(unread + 2)
  // The types come in the order of the list, which begins with the newest.
  expect(store.notificationTypes).toEqual(['info', 'automation'])

  useAuthStore().logout()
  // Logging out must leave nothing behind for the next user.
  expect([store.notifications, store.unreadCount]).toEqual([[], 0])
})

test('keeps at most 500 live notifications', () => {
  // Calls the handler directly, without the socket. Of the titles 0 to 999, the entries 999 down
  // to 500 remain, but the unread count still includes those that were dropped.
  for (let day = 0; day < 1000; day++) store.handleIncomingNotification({ title: `${day}` })
  expect(store.notifications).toHaveLength(500)
  expect(store.notifications[0]!.title).toBe('999')
  expect(store.unreadCount).toBe(unread + 1000)
})

test('applies changes once the hub has confirmed them, and the unread count never falls below 0', async () => {
  await store.fetchNotifications()
  const [first, second] = store.notifications
  const total = store.notifications.length
  await store.markAsRead(first!.notification_id)
  // The second call finds the entry read already and must not lower the count again.
  await store.markAsRead(first!.notification_id)
  expect(store.notifications[0]).toMatchObject({ is_read: true, read_at: expect.any(String) })
  expect(store.unreadCount).toBe(unread - 1)

  await store.deleteNotification(second!.notification_id)
  expect(store.notifications).toHaveLength(total - 1)
  // The deleted entry was unread, so the count drops from unread - 1 to unread - 2.
  expect(store.unreadCount).toBe(unread - 2)

  // A failed request must reject, set the error and leave the count as it was.
  hub.faults.fail('PUT /notifications/read-all', 500)
  await expect(store.markAllAsRead()).rejects.toThrow('Failure')
  expect([store.error, store.unreadCount]).toEqual(['Failure', unread - 2])

  // Forces the count to 0 while unread entries remain, so that marking one would give -1 without a
  // lower limit.
  store.unreadCount = 0
  await store.markAsRead(store.unreadNotifications[0]!.notification_id)
  expect(store.unreadCount).toBe(0)
  await store.markAllAsRead()
  expect(store.unreadNotifications).toEqual([])
  await store.deleteAll()
  expect(store.notifications).toEqual([])
})

test('announces missed critical notifications once after a reconnect, whatever their timestamps', async () => {
  const heard: string[] = []
  const { off } = store.onNewNotification(({ title }) => heard.push(title))
  const alert = (title: string, minutesAgo: number, level = 'critical') => ({
    notification_id: title,
    title,
    level,
    is_read: false,
    created_at: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
  })
  // Its timestamp lies two minutes in the future, so by time alone the missed ones below would
  // look older than this one.
  push(alert('Heard live', -2))
  await vi.waitFor(() => expect(heard).toEqual(['Heard live']))
  // Newest first, like the hub's list. None of these ids was known at the last connect, so all
  // four are considered: the info entry is filtered out, "Heard live" was announced already, and
  // the other two are announced oldest first.
  const list = [
    alert('Water in the cellar', 2),
    alert('Smoke upstairs', 3),
    alert('Washing is done', 0, 'info'),
    alert('Heard live', -2),
  ]
  hub.faults.fail('GET /notifications', 200, list, 2)
  // The second round gets the same list. Its first entry is known by then, so nothing counts as
  // new and the titles heard stay the same.
  for (const reads of [1, 2]) {
    hub.dropSockets()
    await vi.waitFor(() => expect(hub.journal.of('GET /notifications')).toHaveLength(reads))
    await vi.waitFor(() =>
      expect(heard).toEqual(['Heard live', 'Smoke upstairs', 'Water in the cellar']),
    )
  }
  // Announced by the catch-up already, now also arriving live. It is added to the list, but must
  // not be heard again.
  push(alert('Smoke upstairs', 3))
  await arrived(2)
  expect(heard).toHaveLength(3)
  off()
  // The count is read once after each catch-up, so two requests show that both have got that far.
  await vi.waitFor(() => expect(hub.journal.of('GET /notifications/unread-count')).toHaveLength(2))
  expect(hub.journal.of('GET /notifications').map(({ path }) => path)).toEqual(
    Array(2).fill('/api/notifications?limit=50'),
  )
})

test('announces a missed alert even if the first request after a reconnect fails', async () => {
  const heard: string[] = []
  const { off } = store.onNewNotification(({ title }) => heard.push(title))
  const alert = { notification_id: 'leak', title: 'Water', level: 'critical', is_read: false }
  hub.faults.fail('GET /notifications', 503)
  hub.dropSockets()
  // Only these two timers are faked, so that the wait of 10 seconds before the retry can be
  // skipped.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const failure = '[NotificationStore] Error reading what is new:'
    // The retry timer is started in the same turn as this log entry, so it is set once the message
    // is seen. The failed request didn't change the known ids, which is why "leak" still counts as
    // new.
    await vi.waitFor(() => expect(console.error).toHaveBeenCalledWith(failure, expect.anything()))
    hub.faults.fail('GET /notifications', 200, [alert])
    vi.advanceTimersByTime(10_000)
  } finally {
    vi.useRealTimers()
  }
  await vi.waitFor(() => expect(heard).toEqual(['Water']))
  off()
})

test("doesn't announce notifications that were there before", async () => {
  const heard = vi.fn()
  const { off } = store.onNewNotification(heard)
  expect(store.notifications).toEqual([])
  // Critical and unread, so it would be announced if loading the list went through the same path
  // as live events.
  const old = { notification_id: 'old', level: 'critical', is_read: false }
  hub.faults.fail('GET /notifications', 200, [old])
  await store.fetchNotifications()
  expect(store.notifications).toHaveLength(1)
  expect(heard).not.toHaveBeenCalled()
  off()
})

// Failed or malformed responses keep the one live entry and set an error. An empty response is
// valid and replaces the list with an empty one.
test.each([
  ['an error', 500, { error: 'Out of order' }, 'Out of order', 1],
  ["a response that isn't a list", 200, { oops: true }, 'Unexpected response from the hub', 1],
  ['an empty response', 200, '', null, 0],
])('%s leaves a usable list', async (_, status, body, error, length) => {
  push({ title: 'Here already' })
  await arrived(1)
  hub.faults.fail('GET /notifications', status, body)
  await store.fetchNotifications()
  expect([store.error, store.loading]).toEqual([error, false])
  expect(store.notifications).toHaveLength(length)
})

test('groups notifications even if their type is missing or not a string', async () => {
  // A missing type becomes "info", and the number 5 becomes the string "5".
  const answer = [{ notification_id: 'one' }, { notification_id: 'two', notification_type: 5 }]
  hub.faults.fail('GET /notifications', 200, answer)
  await store.fetchNotifications()
  expect(store.notificationTypes).toEqual(['info', '5'])
})

test('sends only filters that have a value', async () => {
  await notificationsApi.getAll({ limit: 0, isRead: false, type: '' })
  await notificationsApi.getAll({ type: 'info', limit: 5 })
  // The order of the parameters is that of the query object in getAll, not that of the caller:
  // type is given first here, but limit comes first in the path.
  expect(hub.journal.of('GET /notifications').map(({ path }) => path)).toEqual([
    '/api/notifications?isRead=false',
    '/api/notifications?limit=5&type=info',
  ])
})

test('updates only the given fields of a preference', async () => {
  await store.fetchPreferences()
  // Looks the entry up anew on each call, so that it also finds objects replaced by an update.
  const of = (type: string) => store.preferences.find((item) => item.notification_type === type)
  await store.updatePreferences({ notificationType: 'automation', inAppEnabled: false })
  expect(of('automation')).toMatchObject({ in_app_enabled: false, push_enabled: true })
  expect(of('system')?.in_app_enabled).toBe(true)
  // A type the hub doesn't know must reach the caller as an error.
  await expect(store.updatePreferences({ notificationType: 'nonsense' })).rejects.toThrow()
})

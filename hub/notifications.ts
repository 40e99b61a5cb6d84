/*
 * Stores the notifications of all users in one array and sends new ones to connected clients. News
 * enters by the internal `tell` event or the simulation and goes through `notify`, which checks
 * the user's preference, stores the notification, trims old ones and emits it. The routes work on
 * the same array through `notificationsOf`, which narrows it to the signed-in user. New items go
 * to the front, so each user's items are newest first without sorting; the trimming and the
 * `limit` of the list depend on that order.
 */
import { randomUUID } from 'node:crypto'
import {
  notificationTypes,
  type Notification,
  type NotificationPreference,
} from '@/shell/notifications/types'
import type { Hub } from './hub'
import { bodyOf, HubError, textOf, type RequestContext } from './http'

/**
 * What a sender provides. The id, user, time and read state are left out because
 * `createNotification` sets them.
 */
type NotificationContent = Pick<Notification, 'notification_type' | 'title' | 'message'> &
  Pick<Partial<Notification>, 'level' | 'tts_message' | 'device_id'>

const MINUTE = 60_000
/**
 * Limits what is stored for each user, and is also the length of a list when the request gives no
 * usable limit.
 */
const MAX_PER_USER = 200
const NEWS_INTERVAL_MS = 4 * MINUTE
/**
 * Maps names in a request to fields of a preference. Other names in the request are ignored. `as
 * const` keeps the field names literal, so that the assignment in the route type-checks.
 */
const preferenceFields = {
  pushEnabled: 'push_enabled',
  inAppEnabled: 'in_app_enabled',
  emailEnabled: 'email_enabled',
} as const

/**
 * Sends and stores notifications. Users can switch off the types of notifications that they don't
 * want.
 */
export function notifications({
  api,
  home,
  emitTo,
  internalEvents,
  every,
  after,
  simulateActivity,
}: Hub) {
  // Each user's samples form a block that is newest first, so the order holds within one user but
  // not across the array. `sampleNews` is declared further down, which works because this runs
  // only when `notifications` is called.
  const allNotifications = home.users.flatMap(({ id }) => sampleNotifications(id))
  const preferences = new Map<string, NotificationPreference[]>()
  // Creates the defaults on first use and returns the stored objects themselves, so the route for
  // preferences can change them in place.
  function preferencesOf(userId: string): NotificationPreference[] {
    if (!preferences.has(userId)) preferences.set(userId, notificationTypes.map(preferenceFor))
    return preferences.get(userId)!
  }

  /** Returns the notifications of the signed-in user, newest first. */
  const notificationsOf = (call: RequestContext) => {
    const userId = signedInUserId(call)
    return allNotifications.filter((notification) => notification.user_id === userId)
  }
  function notificationOf(call: RequestContext): Notification {
    const id = call.req.param('id')
    // Searches only the user's own notifications, so the id of somebody else's gives the same 404
    // as an unknown id.
    const matchingNotification = notificationsOf(call).find(
      (notification) => notification.notification_id === id,
    )
    if (!matchingNotification) throw new HubError(404, 'Notification not found')
    return matchingNotification
  }
  const markRead = (notification: Notification) => {
    // Has to come before the flag is set: this way `read_at` keeps the time of the first reading
    // when an item is marked again.
    if (!notification.is_read) notification.read_at = new Date().toISOString()
    notification.is_read = true
  }
  // The items must be stored ones, since `indexOf` gives -1 for others and `splice` would then
  // remove the last notification. The list must not be `allNotifications` itself, or the loop
  // would skip items while it shrinks.
  const deleteNotifications = (deletedNotifications: Notification[]) =>
    deletedNotifications.forEach((item) =>
      allNotifications.splice(allNotifications.indexOf(item), 1),
    )

  function notify(userId: string, news: NotificationContent) {
    const typePreference = preferencesOf(userId).find(
      (preference) => preference.notification_type === news.notification_type,
    )
    // Compares with `false`, so a type without a preference is still delivered. A type that is
    // switched off is not stored either.
    if (typePreference?.in_app_enabled === false) return
    const notification = createNotification(userId, news, new Date())
    allNotifications.unshift(notification)
    // Runs after the new item is in front. With 200 stored items the user now has 201, and
    // `slice(200)` picks the oldest one for deletion.
    deleteNotifications(
      allNotifications.filter((item) => item.user_id === userId).slice(MAX_PER_USER),
    )
    emitTo(`user:${userId}`, 'notification', notification)
  }

  /**
   * Sends a notification to all users and wall panels. It is stored for users, but not for panels.
   */
  function notifyAll(news: NotificationContent) {
    home.users.forEach(({ id }) => notify(id, news))
    // All panels get the same object, with one id and an empty user. Preferences don't apply to
    // panels.
    const panelNotification = createNotification('', news, new Date())
    home.panels.forEach(({ id }) => emitTo(`panel:${id}`, 'notification', panelNotification))
  }

  internalEvents.on('tell', (userId, title, message) => {
    const news: NotificationContent = { notification_type: 'routine', title, message }
    // Without a user id, the message goes to everybody.
    if (userId) notify(userId, news)
    else notifyAll(news)
  })

  api.get('/notifications', (call) => {
    // Query values are texts, so `is_read` is compared as `'true'` or `'false'`. A limit that is
    // missing, zero or not a number falls back to `MAX_PER_USER`.
    const { limit, isRead, type } = call.req.query()
    const matchingNotifications = notificationsOf(call).filter(
      (item) =>
        (isRead === undefined || String(item.is_read) === isRead) &&
        (!type || item.notification_type === type),
    )
    return call.json(matchingNotifications.slice(0, Number(limit) || MAX_PER_USER))
  })
  api.delete('/notifications', (call) => {
    deleteNotifications(notificationsOf(call))
    return call.json({ success: true })
  })
  api.get('/notifications/unread-count', (call) =>
    call.json({ count: notificationsOf(call).filter((item) => !item.is_read).length }),
  )
  api.put('/notifications/read-all', (call) => {
    notificationsOf(call).forEach(markRead)
    return call.json({ success: true })
  })

  api.get('/notifications/preferences', (call) => call.json(preferencesOf(signedInUserId(call))))
  api.put('/notifications/preferences', async (call) => {
    const body = await bodyOf(call)
    const type = textOf(body, 'notificationType')
    const preference = preferencesOf(signedInUserId(call)).find(
      (item) => item.notification_type === type,
    )
    if (!preference) throw new HubError(400, `There are no notifications of the type ${type}`)
    for (const [name, field] of Object.entries(preferenceFields)) {
      const value = body[name]
      // Fields that the request leaves out keep their value.
      if (value === undefined) continue
      if (typeof value !== 'boolean') throw new HubError(400, `${name} must be true or false`)
      preference[field] = value
    }
    return call.json(preference)
  })

  // Has to be registered after the fixed paths above, because Hono tries routes in order.
  // Otherwise `/notifications/preferences` would be taken for a notification with the id
  // `preferences`.
  api.get('/notifications/:id', (call) => call.json(notificationOf(call)))
  api.put('/notifications/:id/read', (call) => {
    const notification = notificationOf(call)
    markRead(notification)
    return call.json(notification)
  })
  api.delete('/notifications/:id', (call) => {
    deleteNotifications([notificationOf(call)])
    return call.json({ success: true })
  })

  if (simulateActivity) {
    let newsCount = 0
    // Both timers share the counter, so the news continues in order and starts again after the
    // last item.
    const sendNextNews = () => notifyAll(sampleNews[newsCount++ % sampleNews.length]!)
    after(MINUTE, sendNextNews)
    every(NEWS_INTERVAL_MS, sendNextNews)
  }
}

function signedInUserId(call: RequestContext): string {
  const user = call.get('user')
  if (!user) throw new HubError(403, 'Only people are notified')
  return user.id
}

/**
 * By default, only device alerts are also marked for email.
 */
const preferenceFor = (type: string): NotificationPreference => ({
  notification_type: type,
  push_enabled: true,
  in_app_enabled: true,
  email_enabled: type === 'device_alert',
})

/**
 * A notification that is created as read gets its creation time as `read_at`; an unread one has no
 * such field.
 */
function createNotification(
  userId: string,
  content: NotificationContent,
  at: Date,
  isRead = false,
): Notification {
  const created_at = at.toISOString()
  return {
    notification_id: randomUUID(),
    user_id: userId,
    is_read: isRead,
    ...(isRead ? { read_at: created_at } : {}),
    created_at,
    ...content,
  }
}

/** Sample notifications of the last two weeks. The newest four are unread. */
const sampleNotifications = (userId: string): Notification[] =>
  Array.from({ length: 18 }, (_, index) => {
    // The cubic term spreads older items further apart: the first is 7 minutes old, the second 7 +
    // 43 + 4 = 54 minutes, and the last 7 + 731 + 19,652 = 20,390 minutes, about 14 days.
    const minutes = 7 + index * 43 + index ** 3 * 4
    const at = new Date(Date.now() - minutes * MINUTE)
    // Steps of five through nine items give the positions 1, 6, 2, 7, 3, 8, 4, 0, 5, so each item
    // appears twice among the 18 and neighbours differ.
    return createNotification(
      userId,
      sampleNews[(index * 5 + 1) % sampleNews.length]!,
      at,
      index > 3,
    )
  })

/**
 * The simulation sends these in the order given here. Their number should not become a multiple of
 * five, or the samples would repeat only a few of them.
 */
const sampleNews: NotificationContent[] = [
  {
    notification_type: 'device_alert',
    level: 'warning',
    title: 'Terrace door was left open',
    message: 'It was open for 20 minutes while the heating was on.',
    tts_message: 'The terrace door was left open.',
    device_id: 'terrace-door',
  },
  {
    notification_type: 'success',
    title: 'The washing is done',
    message: 'Cottons at 40 °C took 1 h 52 min and 0.8 kWh.',
    tts_message: 'The washing machine has finished.',
    device_id: 'washing-machine',
  },
  {
    notification_type: 'automation',
    title: 'Awning drawn in',
    message: 'Gusts of 52 km/h were measured on the roof.',
    device_id: 'awning',
  },
  {
    notification_type: 'info',
    level: 'info',
    title: 'A parcel is at the door',
    message: 'Somebody rang at 14:32 and left a parcel on the bench.',
    device_id: 'doorbell',
  },
  {
    notification_type: 'system',
    title: 'Backup finished',
    message: 'The home’s settings were saved. The last ten backups are kept.',
  },
  {
    notification_type: 'device_alert',
    level: 'critical',
    title: 'The freezer is getting warm',
    message: 'It has reached −9 °C. Is its door closed?',
    tts_message: 'Please look after the freezer. It is getting warm.',
  },
  {
    notification_type: 'routine',
    title: 'Good night',
    message: 'Doors are locked, 7 lights were switched off, the heating is at 18 °C.',
  },
  {
    notification_type: 'device_alert',
    title: 'Battery is low',
    message: 'The motion sensor in the hall has 9 % left.',
    device_id: 'hall-motion',
  },
  {
    notification_type: 'error',
    title: 'Weather forecast is missing',
    message: 'The service has not answered since this morning. Watering goes by the soil sensors.',
  },
]

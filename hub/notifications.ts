import { randomUUID } from 'node:crypto'
import type { Notification, NotificationPreference } from '@/shell/notifications/types'
import type { Hub } from './hub'
import { bodyOf, HubError, textOf, type RequestContext } from './http'

type News = Pick<Notification, 'notification_type' | 'title' | 'message'> &
  Pick<Partial<Notification>, 'level' | 'tts_message' | 'device_id'>

const MINUTE = 60_000
const KEPT = 200
const NEWS_EVERY = 4 * MINUTE
const kinds = ['device_alert', 'automation', 'routine', 'system', 'info', 'success', 'error']
const flags = {
  pushEnabled: 'push_enabled',
  inAppEnabled: 'in_app_enabled',
  emailEnabled: 'email_enabled',
} as const

/** Notifications for each user, and which types of them the user wants. */
export function notifications({
  api,
  home,
  emitTo,
  internalEvents,
  every,
  after,
  simulateActivity,
}: Hub) {
  const all = home.users.flatMap(({ id }) => pastNews(id))
  const preferences = new Map(home.users.map(({ id }) => [id, kinds.map(preferenceFor)]))

  /** Newest first. */
  const ownOf = (call: RequestContext) => {
    const userId = signedInUserId(call)
    return all.filter((notification) => notification.user_id === userId)
  }
  function ownOne(call: RequestContext): Notification {
    const id = call.req.param('id')
    const found = ownOf(call).find((notification) => notification.notification_id === id)
    if (!found) throw new HubError(404, 'Notification not found')
    return found
  }
  const markRead = (notification: Notification) => {
    if (!notification.is_read) notification.read_at = new Date().toISOString()
    notification.is_read = true
  }
  const drop = (gone: Notification[]) => gone.forEach((item) => all.splice(all.indexOf(item), 1))

  function notify(userId: string, news: News) {
    const wanted = preferences
      .get(userId)
      ?.find((preference) => preference.notification_type === news.notification_type)
    if (wanted?.in_app_enabled === false) return
    const notification = written(userId, news, new Date())
    all.unshift(notification)
    drop(all.filter((item) => item.user_id === userId).slice(KEPT))
    emitTo(`user:${userId}`, 'notification', notification)
  }

  /** Sends a notification to all users and wall panels. For panels it isn't stored. */
  function notifyAll(news: News) {
    home.users.forEach(({ id }) => notify(id, news))
    const heard = written('', news, new Date())
    home.panels.forEach(({ id }) => emitTo(`panel:${id}`, 'notification', heard))
  }

  internalEvents.on('tell', (userId, title, message) => {
    const news: News = { notification_type: 'routine', title, message }
    if (userId) notify(userId, news)
    else notifyAll(news)
  })

  api.get('/notifications', (call) => {
    const { limit, isRead, type } = call.req.query()
    const found = ownOf(call).filter(
      (item) =>
        (isRead === undefined || String(item.is_read) === isRead) &&
        (!type || item.notification_type === type),
    )
    return call.json(found.slice(0, Number(limit) || KEPT))
  })
  api.delete('/notifications', (call) => {
    drop(ownOf(call))
    return call.json({ success: true })
  })
  api.get('/notifications/unread-count', (call) =>
    call.json({ count: ownOf(call).filter((item) => !item.is_read).length }),
  )
  api.put('/notifications/read-all', (call) => {
    ownOf(call).forEach(markRead)
    return call.json({ success: true })
  })

  api.get('/notifications/preferences', (call) =>
    call.json(preferences.get(signedInUserId(call)) ?? []),
  )
  api.put('/notifications/preferences', async (call) => {
    const body = await bodyOf(call)
    const type = textOf(body, 'notificationType')
    const preference = preferences
      .get(signedInUserId(call))
      ?.find((item) => item.notification_type === type)
    if (!preference) throw new HubError(400, `There are no notifications of the type ${type}`)
    for (const [name, field] of Object.entries(flags)) {
      const value = body[name]
      if (value === undefined) continue
      if (typeof value !== 'boolean') throw new HubError(400, `${name} must be true or false`)
      preference[field] = value
    }
    return call.json(preference)
  })

  api.get('/notifications/:id', (call) => call.json(ownOne(call)))
  api.put('/notifications/:id/read', (call) => {
    const notification = ownOne(call)
    markRead(notification)
    return call.json(notification)
  })
  api.delete('/notifications/:id', (call) => {
    drop([ownOne(call)])
    return call.json({ success: true })
  })

  if (simulateActivity) {
    let told = 0
    const tellNext = () => notifyAll(news[told++ % news.length]!)
    after(MINUTE, tellNext)
    every(NEWS_EVERY, tellNext)
  }
}

function signedInUserId(call: RequestContext): string {
  const user = call.get('user')
  if (!user) throw new HubError(403, 'Only people are notified')
  return user.id
}

const preferenceFor = (type: string): NotificationPreference => ({
  notification_type: type,
  push_enabled: true,
  in_app_enabled: true,
  email_enabled: type === 'device_alert',
})

function written(userId: string, text: News, at: Date, isRead = false): Notification {
  const created_at = at.toISOString()
  return {
    notification_id: randomUUID(),
    user_id: userId,
    is_read: isRead,
    ...(isRead ? { read_at: created_at } : {}),
    created_at,
    ...text,
  }
}

/** Sample notifications of the last two weeks. The newest four are unread. */
const pastNews = (userId: string): Notification[] =>
  Array.from({ length: 18 }, (_, index) => {
    const minutes = 7 + index * 43 + index ** 3 * 4
    const at = new Date(Date.now() - minutes * MINUTE)
    return written(userId, news[(index * 5 + 1) % news.length]!, at, index > 3)
  })

const news: News[] = [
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

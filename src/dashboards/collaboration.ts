/*
 * Applies dashboard events from the hub to the open dashboard and tracks who is editing which
 * widget. Changes to widgets and layout go straight to the callbacks that the caller passes in, so
 * no dashboard data is kept here. The one piece of state is the map of editors, which start, stop
 * and leave events rebuild and which is returned as a ref. The sender's identity for outgoing
 * events comes from the auth store.
 */
import { shallowRef } from 'vue'
import { onHubEvent } from '@/core/hubEvents'
import { useAuthStore } from '@/core/useAuthStore'
import type { User } from '@/core/user'
import type { DashboardRecord, DashboardWidgetRecord } from '@/devices/model/types'
import type { ActiveEditor } from './types'

interface Person {
  id: string
  username?: string
}
/** Without a `dashboardId` the event is about the open dashboard. */
interface WidgetEvent extends Person {
  dashboardId?: string
  widgetId: string
}

interface DashboardHandlers {
  openDashboardId: () => string | null
  updateWidget: (id: string, changes: Partial<DashboardWidgetRecord>) => void
  removeWidget: (id: string) => void
  updateDashboard: (id: string, changes: Partial<DashboardRecord>) => void
}

/**
 * Applies other users' changes to the open dashboard. Returns the users who are editing a widget,
 * by the widget's id.
 */
export function listenForDashboardEvents({
  openDashboardId,
  updateWidget,
  removeWidget,
  updateDashboard,
}: DashboardHandlers) {
  // A shallow ref only notices a new map, not a change inside the old one. So the handlers below
  // must assign a new map each time, or the screen wouldn't update.
  const editors = shallowRef(new Map<string, ActiveEditor[]>())

  // Without a `widgetId`, the user is taken out of every widget's list, as when they leave the
  // dashboard. With one, the other lists stay as they are.
  function removeEditor(userId: string, widgetId?: string) {
    const remainingEditors = new Map<string, ActiveEditor[]>()
    for (const [id, list] of editors.value) {
      const otherEditors =
        widgetId === undefined || widgetId === id ? list.filter((item) => item.id !== userId) : list
      // A widget that nobody edits gets no entry, so a key in the map means at least one editor.
      if (otherEditors.length > 0) remainingEditors.set(id, otherEditors)
    }
    editors.value = remainingEditors
  }

  onHubEvent<Person>('dashboard:user:joined', ({ username }) =>
    console.log(`User ${username} joined dashboard`),
  )
  onHubEvent<Person>('dashboard:user:left', ({ id }) => removeEditor(id))
  onHubEvent<WidgetEvent>('dashboard:widget:editing:stop', ({ id, widgetId }) =>
    removeEditor(id, widgetId),
  )
  onHubEvent<WidgetEvent>('dashboard:widget:editing:start', ({ id, widgetId, username = '' }) => {
    // A repeated start event would otherwise list the same user twice. The new entry goes to the
    // end of the list with a fresh timestamp.
    removeEditor(id, widgetId)
    const entry = { id, username, widgetId, timestamp: Date.now() }
    const list = [...(editors.value.get(widgetId) ?? []), entry]
    editors.value = new Map(editors.value).set(widgetId, list)
  })

  const onWidgetChange = (event: string, ...keys: (keyof DashboardWidgetRecord)[]) =>
    onHubEvent<WidgetEvent & Partial<DashboardWidgetRecord>>(event, (payload) => {
      if (payload.dashboardId && payload.dashboardId !== openDashboardId()) return
      // Only keys that were sent are passed on, because an undefined value could overwrite a
      // stored one. A move with just `positionX: 4` becomes `{ positionX: 4 }`, while null still
      // counts as sent.
      const sentKeys = keys.filter((key) => payload[key] !== undefined)
      updateWidget(payload.widgetId, Object.fromEntries(sentKeys.map((key) => [key, payload[key]])))
    })
  onWidgetChange('dashboard:widget:move', 'positionX', 'positionY')
  onWidgetChange('dashboard:widget:resize', 'colSpan', 'rowSpan')
  onWidgetChange('dashboard:widget:update', 'widgetConfig')
  onHubEvent<WidgetEvent>('dashboard:widget:delete', ({ widgetId }) => removeWidget(widgetId))

  onHubEvent<{ dashboardId?: string } & Pick<DashboardRecord, 'layoutType' | 'layoutConfig'>>(
    'dashboard:layout:change',
    ({ dashboardId = openDashboardId() ?? '', layoutType, layoutConfig }) =>
      updateDashboard(dashboardId, {
        ...(layoutType && { layoutType }),
        ...(layoutConfig && { layoutConfig }),
      }),
  )

  return editors
}

/**
 * Returns the signed-in user's id, and with `withName` their name, to send along with dashboard
 * events.
 */
export function eventSender(withName = false) {
  const { user } = useAuthStore()
  if (!user) return {}
  if (!withName) return { id: user.id }
  // The hub's user record may have name fields that the type `User` lacks.
  const { username, fullName, name } = user as User & { username?: string; fullName?: string }
  // `||` also skips empty names: with `username` '' and `fullName` 'Ann', the result is 'Ann'.
  return { id: user.id, username: username || fullName || name }
}

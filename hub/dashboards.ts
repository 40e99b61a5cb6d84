/*
 * Registers the REST routes and socket events with which clients read, edit and share dashboards.
 * The routes check a request and change the hub's list of boards in memory. The socket events
 * store nothing: they only tell the others in the room of a dashboard who came, who left and what
 * is being edited. So an edit is saved by a route and announced by an event, and a client must
 * join the room before its events are passed on.
 */
import { randomUUID } from 'node:crypto'
import type { UserRole } from '@/core/user'
import type { DashboardWidgetRecord } from '@/devices/model/types'
import { templates, type Board, type Sent } from './home/dashboards'
import { allow, bodyOf, find, HubError, textOf } from './http'
import type { Hub, HubSocket } from './hub'

const layoutTypes = ['grid', 'column', 'floorplan', 'bim']
const editorRoles: UserRole[] = ['resident', 'installer']
const isoNow = () => new Date().toISOString()

type Check = (value: unknown) => boolean
/**
 * `Number.isFinite` does not convert, so the text `'3'` is refused, as are NaN and infinity.
 */
const isNumber: Check = (value) => Number.isFinite(value)
const isText: Check = (value) => typeof value === 'string' && value.trim() !== ''
/**
 * `typeof` also gives `'object'` for null and arrays, hence the two further conditions.
 */
const isObject: Check = (value) =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
/**
 * Lets a client clear an optional field by sending null.
 */
const orNull =
  (check: Check): Check =>
  (value) =>
    value === null || check(value)

/**
 * The keys decide which fields a client may change, and the values check them. Anything not named
 * here, such as `id` or `widgets`, is ignored.
 */
const boardFields = {
  name: isText,
  icon: orNull(isText),
  layoutType: (value: unknown) => layoutTypes.includes(String(value)),
  layoutConfig: isObject,
  cameraBackgroundId: orNull(isText),
  backgroundStreamType: (value: unknown) => ['snapshot', 'live'].includes(String(value)),
  sortOrder: isNumber,
}
const widgetFields = {
  widgetConfig: isObject,
  positionX: isNumber,
  positionY: isNumber,
  colSpan: isNumber,
  rowSpan: isNumber,
}

/**
 * Returns the fields of a request that may be changed. If one of them has an invalid value, the
 * request is refused with 400.
 */
function changesOf(body: Record<string, unknown>, fields: Record<string, Check>) {
  // `hasOwn` keeps inherited names such as `toString` from counting as fields.
  const changes = Object.entries(body).filter(([name]) => Object.hasOwn(fields, name))
  // All fields are checked before the caller stores any. For a widget, `{ name: 'Hall', colSpan:
  // 2, positionX: '3' }` loses `name`, fails at `positionX`, and `colSpan` stays unchanged too.
  const invalidField = changes.find(([name, value]) => !fields[name]!(value))
  if (invalidField) throw new HubError(400, `${invalidField[0]} is not valid`)
  return Object.fromEntries(changes)
}

/**
 * Dashboards and their widgets. Edits are passed on to other users who have the same dashboard
 * open.
 */
export function dashboards({ api, home, onSocket, onConnect }: Hub) {
  // This is the home's own array, not a copy. Change it in place, as the routes below do; a new
  // array would not reach the home.
  const list = home.dashboards
  const boardOf = (id: string) => find(list, id, 'Dashboard')

  // The list of dashboards leaves out the widgets; a client gets them by requesting a single
  // board.
  const withoutWidgets = ({ widgets: _, ...board }: Board) => board

  api.get('/dashboards', (call) => call.json(list.map(withoutWidgets)))
  // Must be registered before `/dashboards/:id`, which would take `templates` for an id.
  api.get('/dashboards/templates', (call) => call.json(templates()))

  api.post('/dashboards', async (call) => {
    allow(call, ...editorRoles)
    const body = await bodyOf(call)
    const name = textOf(body, 'name')
    const layoutType = textOf(body, 'layoutType')
    // The defaults come first so that valid fields of the request replace them. This call also
    // checks `layoutType` against the known types.
    const board = { icon: null, layoutConfig: {}, ...changesOf(body, boardFields) }
    return call.json(addBoard({ ...board, name, layoutType, widgets: [] }), 201)
  })

  api.post('/dashboards/from-template/:id', async (call) => {
    allow(call, ...editorRoles)
    // The template's id is split off because the new board gets its own; it is kept as
    // `templateId`.
    const { id: templateId, ...template } = find(templates(), call.req.param('id'), 'Template')
    const { name } = await bodyOf(call)
    const copy = { ...template, templateId, isTemplate: false }
    // A missing or empty name falls back to that of the template.
    return call.json(addBoard({ ...copy, name: String(name || template.name) }), 201)
  })

  // Completes and stores a board for both ways of creating one. Values above `...draft` are
  // defaults that the draft may replace; those below it always win. With three boards in the list,
  // a draft without `sortOrder` gets 4. Widgets are copied with new ids, because `widgetOf`
  // searches all boards by widget id and copies of one template must not clash.
  function addBoard(draft: Partial<Board> & Pick<Board, 'widgets'>): Board {
    const id = randomUUID()
    const board: Board = {
      isDefault: false,
      isTemplate: false,
      sortOrder: list.length + 1,
      ...draft,
      id,
      createdAt: isoNow(),
      updatedAt: isoNow(),
      widgets: draft.widgets.map((widget) => ({ ...widget, id: randomUUID(), dashboardId: id })),
    }
    list.push(board)
    return board
  }

  // The widget routes do not name a dashboard, so the board is found through its widget.
  const widgetOf = (id: string) => {
    const board = list.find(({ widgets }) => widgets.some((widget) => widget.id === id))
    if (!board) throw new HubError(404, 'Widget not found')
    return { board, widget: find(board.widgets, id, 'Widget') }
  }

  api.put('/dashboards/widgets/:id', async (call) => {
    allow(call, ...editorRoles)
    const { widget } = widgetOf(call.req.param('id'))
    const changes = changesOf(await bodyOf(call), widgetFields)
    // Changes the stored widget itself, so the board shows the new values at once.
    return call.json(Object.assign(widget, changes, { updatedAt: isoNow() }))
  })

  api.delete('/dashboards/widgets/:id', (call) => {
    allow(call, ...editorRoles)
    const { board, widget } = widgetOf(call.req.param('id'))
    board.widgets = board.widgets.filter((item) => item !== widget)
    return call.json({ success: true })
  })

  api.get('/dashboards/:id', (call) => call.json(boardOf(call.req.param('id'))))

  api.put('/dashboards/:id', async (call) => {
    allow(call, ...editorRoles)
    const board = boardOf(call.req.param('id'))
    const changes = changesOf(await bodyOf(call), boardFields)
    Object.assign(board, changes, { updatedAt: isoNow() })
    // Boards are sent in the order of the list, so a new `sortOrder` takes effect only by sorting.
    // Boards with equal values keep their order.
    if ('sortOrder' in changes) list.sort((one, other) => one.sortOrder - other.sortOrder)
    return call.json(withoutWidgets(board))
  })

  api.delete('/dashboards/:id', (call) => {
    allow(call, ...editorRoles)
    const board = boardOf(call.req.param('id'))
    // The board comes from this same list, so `indexOf` cannot give -1, with which `splice` would
    // remove the last board.
    list.splice(list.indexOf(board), 1)
    return call.json({ success: true })
  })

  api.post('/dashboards/:id/widgets', async (call) => {
    allow(call, ...editorRoles)
    const board = boardOf(call.req.param('id'))
    const body = await bodyOf(call)
    // Here the fields arrive in snake case, whereas the PUT route expects camel case. Positions
    // that are missing or not numeric become 0. Spans become 1, even if 0 was sent, so a new
    // widget does not start with an empty span.
    const widget: Sent<DashboardWidgetRecord> = {
      id: randomUUID(),
      dashboardId: board.id,
      widgetType: textOf(body, 'widget_type'),
      widgetConfig: (body.widget_config as Record<string, unknown>) ?? {},
      positionX: Number(body.position_x) || 0,
      positionY: Number(body.position_y) || 0,
      colSpan: Number(body.col_span) || 1,
      rowSpan: Number(body.row_span) || 1,
      sortOrder: board.widgets.length,
      createdAt: isoNow(),
      updatedAt: isoNow(),
    }
    board.widgets.push(widget)
    return call.json(widget, 201)
  })

  // The only field that the hub reads. The rest of a payload is passed on unchecked.
  interface Payload {
    dashboardId?: string
  }
  // A socket is also in a room named after its own id, which the prefix filters out.
  const dashboardRooms = (socket: HubSocket) =>
    [...socket.rooms].filter((room) => room.startsWith('dashboard:'))
  /**
   * Adds the id and name of the signed-in user to an event. They replace what the client itself has
   * sent, so that no user can pretend to be another.
   */
  const withSender = (payload: object, { data: { user } }: HubSocket) => ({
    ...payload,
    id: user?.id,
    username: user?.name,
  })

  function leaveDashboards(socket: HubSocket) {
    for (const room of dashboardRooms(socket)) {
      socket.to(room).emit('dashboard:user:left', withSender({}, socket))
      void socket.leave(room)
    }
  }

  onSocket<Payload>('dashboard:join', (payload, socket) => {
    if (!payload?.dashboardId) return
    // Leaving first keeps a socket in one dashboard at a time. Joining the same one again
    // therefore tells the others `left` and then `joined`.
    leaveDashboards(socket)
    const room = `dashboard:${payload.dashboardId}`
    void socket.join(room)
    socket.to(room).emit('dashboard:user:joined', withSender(payload, socket))
  })
  // At `disconnecting` the socket still has its rooms. At `disconnect` they would be gone, and
  // nobody would be told.
  onConnect((socket) => socket.on('disconnecting', () => leaveDashboards(socket)))

  for (const event of [
    'widget:editing:start',
    'widget:editing:stop',
    'widget:resize',
    'widget:update',
    'widget:delete',
    'layout:change',
  ]) {
    // The event goes out under the name with which it came in, such as `dashboard:widget:resize`.
    // `withSender` overwrites `id` with that of the user, so a widget's id has to travel under
    // another name.
    onSocket<Payload>(`dashboard:${event}`, (payload, socket) => {
      const role = socket.data.user?.role
      // Events from other users are dropped without an answer. `admin` is added here because
      // `editorRoles` does not contain it.
      if (!role || !['admin', ...editorRoles].includes(role)) return
      const room = `dashboard:${payload?.dashboardId}`
      // Only a socket that has joined this dashboard may send to it.
      if (socket.rooms.has(room)) {
        socket.to(room).emit(`dashboard:${event}`, withSender(payload, socket))
      }
    })
  }
}

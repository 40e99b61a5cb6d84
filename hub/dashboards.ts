import { randomUUID } from 'node:crypto'
import type { DashboardRecord, DashboardWidgetRecord } from '@/devices/model/types'
import { boards, templates, type Sent } from './home/dashboards'
import { allow, bodyOf, find, HubError, textOf } from './http'
import type { Hub, HubSocket } from './hub'

type Board = Sent<DashboardRecord> & { widgets: Sent<DashboardWidgetRecord>[] }

const layoutTypes = ['grid', 'column', 'floorplan', 'bim']
const now = () => new Date().toISOString()

/** Dashboards and their widgets; whoever has one open hears what the others do on it. */
export function dashboards({ api, onSocket, onConnect }: Hub) {
  let list: Board[] = boards()
  const boardOf = (id: string) => find(list, id, 'Dashboard')

  const summary = ({ widgets: _, ...board }: Board) => board

  api.get('/dashboards', (call) => call.json(list.map(summary)))
  api.get('/dashboards/templates', (call) => call.json(templates()))

  api.post('/dashboards', async (call) => {
    allow(call, 'resident', 'installer')
    const body = await bodyOf(call)
    const layoutType = textOf(body, 'layoutType')
    if (!layoutTypes.includes(layoutType)) throw new HubError(400, 'This layout is not known')
    const board = created({
      name: textOf(body, 'name'),
      icon: (body.icon as string | null) ?? null,
      layoutType,
      layoutConfig: (body.layoutConfig as Record<string, unknown>) ?? {},
      widgets: [],
    })
    return call.json(board, 201)
  })

  api.post('/dashboards/from-template/:id', async (call) => {
    allow(call, 'resident', 'installer')
    const { id: templateId, ...template } = find(templates(), call.req.param('id'), 'Template')
    const { name } = await bodyOf(call)
    const copy = { ...template, templateId, isTemplate: false }
    return call.json(created({ ...copy, name: String(name || template.name) }), 201)
  })

  function created(draft: Partial<Board> & Pick<Board, 'widgets'>): Board {
    const id = randomUUID()
    const board: Board = {
      isDefault: false,
      isTemplate: false,
      sortOrder: list.length + 1,
      ...draft,
      id,
      createdAt: now(),
      updatedAt: now(),
      widgets: draft.widgets.map((widget) => ({ ...widget, id: randomUUID(), dashboardId: id })),
    }
    list.push(board)
    return board
  }

  const widgetOf = (id: string) => {
    const board = list.find(({ widgets }) => widgets.some((widget) => widget.id === id))
    if (!board) throw new HubError(404, 'Widget not found')
    return { board, widget: find(board.widgets, id, 'Widget') }
  }

  api.put('/dashboards/widgets/:id', async (call) => {
    allow(call, 'resident', 'installer')
    const { widget } = widgetOf(call.req.param('id'))
    const { id: _, ...changes } = await bodyOf(call)
    return call.json(Object.assign(widget, changes, { updatedAt: now() }))
  })

  api.delete('/dashboards/widgets/:id', (call) => {
    allow(call, 'resident', 'installer')
    const { board, widget } = widgetOf(call.req.param('id'))
    board.widgets = board.widgets.filter((item) => item !== widget)
    return call.json({ success: true })
  })

  api.get('/dashboards/:id', (call) => call.json(boardOf(call.req.param('id'))))

  api.put('/dashboards/:id', async (call) => {
    allow(call, 'resident', 'installer')
    const board = boardOf(call.req.param('id'))
    const { id: _, widgets: __, ...changes } = await bodyOf(call)
    if ('name' in changes) textOf(changes, 'name')
    Object.assign(board, changes, { updatedAt: now() })
    if ('sortOrder' in changes) list.sort((one, other) => one.sortOrder - other.sortOrder)
    return call.json(summary(board))
  })

  api.delete('/dashboards/:id', (call) => {
    allow(call, 'resident', 'installer')
    const board = boardOf(call.req.param('id'))
    list = list.filter((item) => item !== board)
    return call.json({ success: true })
  })

  api.post('/dashboards/:id/widgets', async (call) => {
    allow(call, 'resident', 'installer')
    const board = boardOf(call.req.param('id'))
    const body = await bodyOf(call)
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
      createdAt: now(),
      updatedAt: now(),
    }
    board.widgets.push(widget)
    return call.json(widget, 201)
  })

  interface Payload {
    dashboardId?: string
    id?: string
    username?: string
  }
  const openRooms = (socket: HubSocket) =>
    [...socket.rooms].filter((room) => room.startsWith('dashboard:'))

  function leave(socket: HubSocket) {
    for (const room of openRooms(socket)) {
      socket.to(room).emit('dashboard:user:left', { id: socket.data.user?.id })
      void socket.leave(room)
    }
  }

  onSocket<Payload>('dashboard:join', (payload, socket) => {
    if (!payload?.dashboardId) return
    leave(socket)
    void socket.join(`dashboard:${payload.dashboardId}`)
    socket.to(`dashboard:${payload.dashboardId}`).emit('dashboard:user:joined', payload)
  })
  onConnect((socket) => socket.on('disconnecting', () => leave(socket)))

  for (const event of [
    'widget:editing:start',
    'widget:editing:stop',
    'widget:resize',
    'widget:update',
    'widget:delete',
    'layout:change',
  ]) {
    onSocket<Payload>(`dashboard:${event}`, (payload, socket) => {
      const room = `dashboard:${payload?.dashboardId}`
      if (socket.rooms.has(room)) socket.to(room).emit(`dashboard:${event}`, payload)
    })
  }
}

import { randomUUID } from 'node:crypto'
import type { PanelPage, PanelWidget, TouchPanel } from '@/panel/types'
import { wallPanel } from '../home/deviceBuilders'
import type { Hub } from '../hub'
import { allow, bodyOf, find, HubError, textOf, type RequestContext } from '../http'
import { autoBuild } from './autoBuild'

type Fields = Partial<TouchPanel>

const EDITABLE_FIELDS = [
  'name',
  'roomId',
  'config',
  'voiceEnabled',
  'volume',
  'mediaPlayerEnabled',
  'adminPin',
  'hardwareType',
] as const satisfies (keyof TouchPanel)[]

/** The wall panels: their settings, their pages, and the widgets on them. */
export function panels(hub: Hub) {
  const { api, publicApi, home, emitTo } = hub
  const panelOf = (call: RequestContext) => find(home.panels, call.req.param('id') ?? '', 'Panel')
  /**
   * Returns the id under which a page or widget is stored. The editor gives new pages and widgets a
   * temporary id, which is replaced by a random one.
   */
  const storedId = (id: string) =>
    id.startsWith('new-') || hub.faults.renewIds ? randomUUID() : id
  const pageOf = (call: RequestContext) =>
    find((panelOf(call).pages ??= []), call.req.param('page') ?? '', 'Page')

  /**
   * Returns the panel whose id is in the path, if it may be changed. A panel may only change
   * itself. Installers and administrators may change all panels.
   */
  function editablePanel(call: RequestContext): TouchPanel {
    if (call.get('panelId') !== call.req.param('id')) allow(call, 'installer')
    return panelOf(call)
  }

  /**
   * Returns a panel as this request may see it. Only administrators get `adminPin`, with which a
   * user can leave the panel mode. The panel itself gets this PIN when it connects
   * (`touch:registered`).
   */
  function toResponse(
    call: RequestContext,
    { adminPin, pages: _pages, ...panel }: TouchPanel,
  ): TouchPanel {
    return call.get('user')?.role === 'admin' ? { ...panel, adminPin } : panel
  }

  function applyChanges(panel: TouchPanel, body: Record<string, unknown>): Fields {
    const changes: Fields = Object.fromEntries(
      EDITABLE_FIELDS.filter((name) => name in body).map((name) => [name, body[name]]),
    )
    if ('name' in changes) textOf(body, 'name')
    if (changes.config) changes.config = { ...panel.config, ...changes.config }
    if ('roomId' in changes) {
      const room = changes.roomId ? find(home.rooms, changes.roomId, 'Room') : null
      changes.room = room && { roomName: room.roomName }
    }
    Object.assign(panel, changes)
    return changes
  }

  const notifyPanel = (panel: TouchPanel, changes: Fields) =>
    emitTo(`panel:${panel.id}`, 'touch:config:updated', changes)

  // Needs no sign-in, because a panel with an outdated app may not be able to sign in.
  publicApi.get('/touch-panels/apk-update-url', (call) => call.json({ url: null }))

  api.get('/touch-panels', (call) => call.json(home.panels.map((panel) => toResponse(call, panel))))
  api.post('/touch-panels', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    const panel = newPanel(textOf(body, 'name'))
    applyChanges(panel, body)
    home.panels.push(panel)
    return call.json(toResponse(call, panel), 201)
  })
  api.get('/touch-panels/:id', (call) => call.json(toResponse(call, panelOf(call))))
  api.put('/touch-panels/:id', async (call) => {
    const panel = editablePanel(call)
    notifyPanel(panel, applyChanges(panel, await bodyOf(call)))
    return call.json(toResponse(call, panel))
  })
  api.delete('/touch-panels/:id', (call) => {
    allow(call, 'installer')
    home.panels.splice(home.panels.indexOf(panelOf(call)), 1)
    hub.io.in(`panel:${call.req.param('id')}`).disconnectSockets(true)
    return call.json({})
  })

  api.get('/touch-panels/:id/pages', (call) => call.json(panelOf(call).pages ?? []))
  api.put('/touch-panels/:id/pages', async (call) => {
    allow(call, 'installer')
    const panel = panelOf(call)
    const { pages } = await bodyOf(call)
    if (!Array.isArray(pages)) throw new HubError(400, 'pages is a list')
    panel.pages = (pages as PanelPage[]).map((page) => {
      const id = storedId(page.id)
      const widgets = (page.widgets ?? []).map((widget) => ({
        ...widget,
        id: storedId(widget.id),
        pageId: id,
      }))
      return { ...page, id, panelId: panel.id, widgets }
    })
    notifyPanel(panel, { pages: panel.pages })
    return call.json(panel.pages)
  })

  api.get('/touch-panels/:id/pages/:page/widgets', (call) => call.json(pageOf(call).widgets ?? []))
  api.post('/touch-panels/:id/pages/:page/auto-build', async (call) => {
    allow(call, 'installer')
    const { roomId } = await bodyOf(call)
    const room = typeof roomId === 'string' ? roomId : panelOf(call).roomId
    return call.json(autoBuild(home, pageOf(call), room ?? null))
  })
  // Returns a handler that changes the widgets of a page, and then sends the panel all of its pages
  // again.
  const changeWidgets =
    (change: (widgets: PanelWidget[], call: RequestContext) => Promise<unknown>) =>
    async (call: RequestContext) => {
      allow(call, 'installer')
      const page = pageOf(call)
      const result = await change((page.widgets ??= []), call)
      const panel = panelOf(call)
      notifyPanel(panel, { pages: panel.pages })
      return call.json(result ?? {})
    }
  api.put(
    '/touch-panels/:id/pages/:page/widgets/bulk',
    changeWidgets(async (widgets, call) => {
      const newWidgets = (await bodyOf(call)).widgets
      if (!Array.isArray(newWidgets)) throw new HubError(400, 'widgets is a list')
      widgets.splice(0, Infinity, ...(newWidgets as PanelWidget[]))
      return widgets
    }),
  )
  api.post(
    '/touch-panels/:id/pages/:page/widgets',
    changeWidgets(async (widgets, call) => {
      const widgetFields = (await bodyOf(call)) as unknown as PanelWidget
      const widget = { ...widgetFields, id: randomUUID(), pageId: call.req.param('page')! }
      widgets.push(widget)
      return widget
    }),
  )
  api.put(
    '/touch-panels/:id/pages/:page/widgets/:widget',
    changeWidgets(async (widgets, call) => {
      const widget = find(widgets, call.req.param('widget')!, 'Widget')
      return Object.assign(widget, await bodyOf(call), { id: widget.id })
    }),
  )
  api.delete(
    '/touch-panels/:id/pages/:page/widgets/:widget',
    changeWidgets(async (widgets, call) => {
      widgets.splice(widgets.indexOf(find(widgets, call.req.param('widget')!, 'Widget')), 1)
    }),
  )

  api.post('/touch-panels/:id/command', async (call) => {
    allow(call, 'resident', 'installer')
    const body = await bodyOf(call)
    const { payload } = body
    emitTo(`panel:${panelOf(call).id}`, 'touch:command', {
      command: textOf(body, 'command'),
      payload,
    })
    return call.json({})
  })

  api.post('/touch-panels/:id/ensure-device', (call) => {
    allow(call, 'installer')
    const panel = panelOf(call)
    let device = home.devices.find(({ id }) => id === panel.deviceId)
    if (!device) {
      device = { ...wallPanel(panel.id, panel.name), roomId: panel.roomId ?? undefined }
      home.devices.push(device)
      hub.emit('device:created', device)
      panel.deviceId = device.id
    }
    return call.json({ deviceId: device.id, integrationId: device.integrationId })
  })
}

export const newPanel = (name: string): TouchPanel => ({
  id: randomUUID(),
  name,
  status: 'OFFLINE',
  hardwareType: 'TABLET',
  roomId: null,
  config: {},
  pages: [],
  volume: 70,
  adminPin: null,
})

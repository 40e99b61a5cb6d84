import type { PanelStatus, TouchPanel } from '@/panel/types'
import type { Hub, HubSocket } from '../hub'

/**
 * Tracks which wall panels are online, asleep or offline, and stores what their sensors measure.
 */
export function panelPresence(hub: Hub) {
  const { home, io } = hub

  function setStatus(panel: TouchPanel, status: PanelStatus) {
    panel.lastSeen = new Date().toISOString()
    if (panel.status === status) return
    panel.status = status
    hub.emit('touch:panel:status', { panelId: panel.id, status })
  }

  /**
   * Listens for an event of a wall panel. The panel is identified by its sign-in, not by an id in
   * the payload, so that no panel can pretend to be another.
   */
  function onPanelEvent<P>(
    event: string,
    act: (panel: TouchPanel, payload: P | null, socket: HubSocket) => void,
  ) {
    hub.onSocket<P | null>(event, (payload, socket) => {
      const panel = home.panels.find(({ id }) => id === socket.data.panelId)
      if (panel) act(panel, payload, socket)
    })
  }

  onPanelEvent('touch:register', (panel, _, socket) => {
    setStatus(panel, 'ONLINE')
    socket.emit('touch:registered', { panel })
    socket.once('disconnect', () => {
      if (!io.sockets.adapter.rooms.has(`panel:${panel.id}`)) setStatus(panel, 'OFFLINE')
    })
  })
  onPanelEvent('touch:heartbeat', (panel) => setStatus(panel, panel.status ?? 'ONLINE'))
  onPanelEvent<{ sleeping?: boolean }>('touch:sleeping', (panel, payload) =>
    setStatus(panel, payload?.sleeping ? 'SLEEPING' : 'ONLINE'),
  )
  onPanelEvent('touch:disconnect', (panel) => setStatus(panel, 'OFFLINE'))
  onPanelEvent<Record<string, unknown>>('touch:sensor', (panel, readings) => {
    const { panelId: _panelId, ...values } = readings ?? {}
    for (const [key, value] of Object.entries(values)) {
      if (panel.deviceId) home.setValue(panel.deviceId, key, value)
    }
  })
}

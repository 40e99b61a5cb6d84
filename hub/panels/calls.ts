import type { Hub } from '../hub'

interface Signal {
  toPanelId?: string
  /** Of a call with a person's app, which isn't a matter between panels. */
  bridgeCallId?: string
}

/** Panels that call each other: the hub carries their words, the sound finds its own way. */
export function panelCalls({ home, io, emitTo, onSocket }: Hub) {
  const roomOf = (panelId: string | null | undefined) => `panel:${panelId}`
  const command = (panelId: string | null | undefined, name: string, payload?: object) =>
    emitTo(roomOf(panelId), 'touch:command', { command: name, payload })

  onSocket<Signal & { offer?: unknown }>('touch:call:initiate', (sent, { data }) => {
    const from = home.panels.find(({ id }) => id === data.panelId)
    if (!from || !sent?.toPanelId) return
    if (!io.sockets.adapter.rooms.has(roomOf(sent.toPanelId))) return command(from.id, 'call:end')
    command(sent.toPanelId, 'call:incoming', {
      fromPanelId: from.id,
      fromPanelName: from.name,
      offer: sent.offer,
    })
  })

  for (const kind of ['answer', 'ice'] as const) {
    onSocket<Signal>(`touch:call:${kind}`, (sent, { data }) => {
      if (!data.panelId || !sent?.toPanelId || sent.bridgeCallId) return
      const { toPanelId, ...signal } = sent
      emitTo(roomOf(toPanelId), `touch:call:${kind}`, signal)
    })
  }
  onSocket<Signal>('touch:call:end', (sent, { data }) => {
    if (data.panelId && sent?.toPanelId && !sent.bridgeCallId) command(sent.toPanelId, 'call:end')
  })
}

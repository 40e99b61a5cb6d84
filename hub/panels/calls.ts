import type { Description } from '@/calls/voiceLink'
import { pickUp } from '../calls/absentPerson'
import type { Hub } from '../hub'

interface Signal {
  toPanelId?: string
  /** Of a call with a person's app, which isn't a matter between panels. */
  bridgeCallId?: string
}

const PICK_UP_MS = 1500

/** Panels that call each other: the hub carries their words, the sound finds its own way. */
export function panelCalls(hub: Hub) {
  const { home, io, emitTo, onSocket } = hub
  /** By caller: who took a call at a panel that hangs in this home, but is no real one. */
  const absent = new Map<string, { panelId: string; hangUp: () => void }>()
  const roomOf = (panelId: string | null | undefined) => `panel:${panelId}`
  const command = (panelId: string | null | undefined, name: string, payload?: object) =>
    emitTo(roomOf(panelId), 'touch:command', { command: name, payload })

  async function answerFor(caller: string, panelId: string, offer: Description | undefined) {
    const taken = offer && (await pickUp(hub, offer, () => absent.delete(caller)))
    if (!taken) return command(caller, 'call:end')
    absent.set(caller, { panelId, hangUp: taken.close })
    emitTo(roomOf(caller), 'touch:call:answer', { answer: taken.answer })
  }

  onSocket<Signal & { offer?: Description }>('touch:call:initiate', (sent, { data }) => {
    const from = home.panels.find(({ id }) => id === data.panelId)
    if (!from || !sent?.toPanelId) return
    if (!io.sockets.adapter.rooms.has(roomOf(sent.toPanelId))) {
      const { toPanelId, offer } = sent
      hub.after(PICK_UP_MS, () => void answerFor(from.id, toPanelId, offer))
      return
    }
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
    if (!data.panelId || !sent?.toPanelId || sent.bridgeCallId) return
    const taken = absent.get(data.panelId)
    if (taken?.panelId === sent.toPanelId) taken.hangUp()
    command(sent.toPanelId, 'call:end')
  })
}

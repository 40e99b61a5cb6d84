import type { Description } from '@/calls/voiceLink'
import { answerWithEcho } from '../calls/answerWithEcho'
import type { Hub } from '../hub'

interface Signal {
  toPanelId?: string
  /** Set in calls with a user's app. `calls/peopleCalls.ts` handles those. */
  bridgeCallId?: string
}

const PICK_UP_MS = 1500

/**
 * Calls between two wall panels. The hub only passes on the signalling: the sound goes directly
 * from one panel to the other.
 */
export function panelCalls(hub: Hub) {
  const { home, io, emitTo, onSocket } = hub
  /**
   * Calls that the hub has answered in place of a panel that isn't connected, by the id of the
   * calling panel.
   */
  const absent = new Map<string, { panelId: string; hangUp: () => void }>()
  const roomOf = (panelId: string | null | undefined) => `panel:${panelId}`
  const command = (panelId: string | null | undefined, name: string, payload?: object) =>
    emitTo(roomOf(panelId), 'touch:command', { command: name, payload })

  async function answerFor(caller: string, panelId: string, offer: Description | undefined) {
    const taken = offer && (await answerWithEcho(hub, offer, () => absent.delete(caller)))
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

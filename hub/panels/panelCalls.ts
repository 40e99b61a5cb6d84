import type { SessionDescription } from '@/calls/voiceLink'
import { answerWithEcho } from '../calls/answerWithEcho'
import type { Hub } from '../hub'

interface Signal {
  toPanelId?: string
  /** Set in calls between a panel and a user's app, which `calls/peopleCalls.ts` handles. */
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
  const simulatedCalls = new Map<string, { panelId: string; hangUp: () => void }>()
  const roomOf = (panelId: string | null | undefined) => `panel:${panelId}`
  const command = (panelId: string | null | undefined, name: string, payload?: object) =>
    emitTo(roomOf(panelId), 'touch:command', { command: name, payload })

  async function answerForPanel(
    caller: string,
    panelId: string,
    offer: SessionDescription | undefined,
  ) {
    const simulatedCall =
      offer && (await answerWithEcho(hub, offer, () => simulatedCalls.delete(caller)))
    if (!simulatedCall) return command(caller, 'call:end')
    simulatedCalls.set(caller, { panelId, hangUp: simulatedCall.close })
    emitTo(roomOf(caller), 'touch:call:answer', { answer: simulatedCall.answer })
  }

  onSocket<Signal & { offer?: SessionDescription }>('touch:call:initiate', (payload, { data }) => {
    const from = home.panels.find(({ id }) => id === data.panelId)
    if (!from || !payload?.toPanelId) return
    if (!io.sockets.adapter.rooms.has(roomOf(payload.toPanelId))) {
      const { toPanelId, offer } = payload
      hub.after(PICK_UP_MS, () => void answerForPanel(from.id, toPanelId, offer))
      return
    }
    command(payload.toPanelId, 'call:incoming', {
      fromPanelId: from.id,
      fromPanelName: from.name,
      offer: payload.offer,
    })
  })

  for (const kind of ['answer', 'ice'] as const) {
    onSocket<Signal>(`touch:call:${kind}`, (payload, { data }) => {
      if (!data.panelId || !payload?.toPanelId || payload.bridgeCallId) return
      const { toPanelId, ...signal } = payload
      emitTo(roomOf(toPanelId), `touch:call:${kind}`, signal)
    })
  }
  onSocket<Signal>('touch:call:end', (payload, { data }) => {
    if (!data.panelId || !payload?.toPanelId || payload.bridgeCallId) return
    const simulatedCall = simulatedCalls.get(data.panelId)
    if (simulatedCall?.panelId === payload.toPanelId) simulatedCall.hangUp()
    command(payload.toPanelId, 'call:end')
  })
}

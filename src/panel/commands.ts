import { isRecord } from '@/core/parseRecords'
import { onHubEvent } from '@/core/hubEvents'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'

/**
 * An incoming call. If it has a `bridgeCallId`, it comes from a user's app, otherwise from another
 * panel.
 */
export interface IncomingPanelCall {
  fromPanelId?: string
  fromPanelName?: string
  offer?: RTCSessionDescriptionInit
  bridgeCallId?: string
}

/** The hub's commands for a panel, with their fields. Any field can be missing. */
interface PanelCommands {
  navigate: { path: string }
  reload: object
  /** Percent. */
  brightness: { value: number }
  'call:incoming': IncomingPanelCall
  'call:end': object
  announce: {
    text: string
    priority: 'normal' | 'urgent'
    /** 0 to 100. */
    volume: number
    audioUrl: string
  }
  'announce:broadcast:start': object
  'announce:broadcast:chunk': { data: unknown }
  'announce:broadcast:stop': object
  'media:play': { url: string; title: string; artist: string; artUrl: string }
  'media:stop': object
  'media:pause': object
  'media:resume': object
  'media:set_volume': { level: number }
  'media:set_mute': { muted: boolean }
  update: object
}

/**
 * Calls `handler` whenever the hub sends the command `name` and this device is a panel. Fields that
 * are null are left out, so that the handler can use default values. The listener is removed
 * together with the component or store that has added it. The returned function removes it earlier.
 */
export function onPanelCommand<C extends keyof PanelCommands>(
  name: C,
  handler: (payload: Partial<PanelCommands[C]>) => void,
): () => void {
  return onHubEvent<{ command?: string; payload?: unknown } | null>('touch:command', (message) => {
    if (message?.command !== name || !useTouchPanelStore().isPanelMode) return
    const fields = Object.entries(isRecord(message.payload) ? message.payload : {})
    handler(
      Object.fromEntries(fields.filter(([, value]) => value !== null)) as Partial<PanelCommands[C]>,
    )
  })
}

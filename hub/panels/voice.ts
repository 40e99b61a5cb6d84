import { replyTo } from '../home/assistantRequests'
import type { Hub } from '../hub'
import { allow, find } from '../http'
import { loudness } from '../media/sound'

const LOUD = 0.01
/**
 * A request is complete after `SPOKEN_BLOCKS` blocks with speech, or after `HEARD_BLOCKS` blocks in
 * all. A block lasts a quarter of a second.
 */
const SPOKEN_BLOCKS = 6
const HEARD_BLOCKS = 12
const THINK_MS = 900
const SPEAK_MS = 3000
const PATIENCE_MS = 8000

/**
 * There is no speech recognition: whatever the user says, the hub continues as if it had been the
 * next of these sentences.
 */
const requests = [
  'Turn on the hall light',
  'How warm is it outside?',
  'Close the blinds in the living room',
  'Turn off the hall light',
]

interface Request {
  blocks: number
  spoken: number
}

/** The voice assistant of wall panels. */
export function panelVoice(hub: Hub) {
  const { home } = hub
  /**
   * What the hub has heard of the current request, by panel id. Null while the assistant replies.
   */
  const heard = new Map<string, Request | null>()
  let understood = 0

  const tell = (panelId: string, payload: object) =>
    hub.emitTo(`panel:${panelId}`, 'touch:voice:state', payload)

  function listen(panelId: string): Request {
    const request = { blocks: 0, spoken: 0 }
    heard.set(panelId, request)
    hub.after(PATIENCE_MS, () => {
      if (heard.get(panelId) === request) rest(panelId)
    })
    return request
  }

  function rest(panelId: string) {
    heard.delete(panelId)
    tell(panelId, { state: 'idle' })
  }

  function answer(panelId: string) {
    heard.set(panelId, null)
    const transcript = requests[understood++ % requests.length]!
    tell(panelId, { state: 'processing', transcript })
    hub.after(THINK_MS, () => {
      const response = replyTo(home, transcript).content
      tell(panelId, { state: 'speaking', transcript, response })
      hub.after(SPEAK_MS, () => rest(panelId))
    })
  }

  hub.onSocket<{ data?: unknown } | null>(
    'touch:audio:stream',
    (payload, { data: { panelId } }) => {
      const block = payload?.data
      if (!panelId || !Buffer.isBuffer(block) || heard.get(panelId) === null) return
      const request = heard.get(panelId) ?? listen(panelId)
      if (request.blocks++ === 0) tell(panelId, { state: 'listening' })
      if (loudness(block) > LOUD) request.spoken++
      if (request.blocks >= HEARD_BLOCKS || request.spoken >= SPOKEN_BLOCKS) answer(panelId)
    },
  )

  /** Simulates that somebody has said the wake word near the panel. */
  hub.api.post('/touch-panels/:id/wake', (call) => {
    allow(call, 'resident', 'installer')
    const { id } = find(home.panels, call.req.param('id'), 'Panel')
    if (heard.get(id) !== null) {
      hub.emitTo(`panel:${id}`, 'touch:voice:wake_word', {})
      listen(id)
    }
    return call.json({})
  })
}

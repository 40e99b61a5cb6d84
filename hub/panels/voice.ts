import { replyTo } from '../home/assistantRequests'
import type { Hub } from '../hub'
import { allow, find } from '../http'
import { loudness } from '../media/sound'

const MIN_LOUDNESS = 0.01
/**
 * A spoken request is complete after `SPOKEN_BLOCKS` blocks of sound that contain speech, or after
 * `MAX_BLOCKS` blocks in all. Each block lasts a quarter of a second.
 */
const SPOKEN_BLOCKS = 6
const MAX_BLOCKS = 12
const THINK_MS = 900
const SPEAK_MS = 3000
const REQUEST_TIMEOUT_MS = 8000

/**
 * The hub has no speech recognition. It treats each spoken request as the next sentence in this
 * list, whatever the user has said.
 */
const sampleRequests = [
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
   * The request that a user is speaking, by panel id. Null while the assistant replies, because
   * sound from the panel is ignored then.
   */
  const requestsByPanel = new Map<string, Request | null>()
  let requestCount = 0

  const sendState = (panelId: string, payload: object) =>
    hub.emitTo(`panel:${panelId}`, 'touch:voice:state', payload)

  function startRequest(panelId: string): Request {
    const request = { blocks: 0, spoken: 0 }
    requestsByPanel.set(panelId, request)
    hub.after(REQUEST_TIMEOUT_MS, () => {
      if (requestsByPanel.get(panelId) === request) endRequest(panelId)
    })
    return request
  }

  function endRequest(panelId: string) {
    requestsByPanel.delete(panelId)
    sendState(panelId, { state: 'idle' })
  }

  function reply(panelId: string) {
    requestsByPanel.set(panelId, null)
    const transcript = sampleRequests[requestCount++ % sampleRequests.length]!
    sendState(panelId, { state: 'processing', transcript })
    hub.after(THINK_MS, () => {
      const response = replyTo(home, transcript).content
      sendState(panelId, { state: 'speaking', transcript, response })
      hub.after(SPEAK_MS, () => endRequest(panelId))
    })
  }

  hub.onSocket<{ data?: unknown } | null>(
    'touch:audio:stream',
    (payload, { data: { panelId } }) => {
      const block = payload?.data
      if (!panelId || !Buffer.isBuffer(block) || requestsByPanel.get(panelId) === null) return
      const request = requestsByPanel.get(panelId) ?? startRequest(panelId)
      if (request.blocks++ === 0) sendState(panelId, { state: 'listening' })
      if (loudness(block) > MIN_LOUDNESS) request.spoken++
      if (request.blocks >= MAX_BLOCKS || request.spoken >= SPOKEN_BLOCKS) reply(panelId)
    },
  )

  /** Simulates that somebody has said the wake word near the panel. */
  hub.api.post('/touch-panels/:id/wake', (call) => {
    allow(call, 'resident', 'installer')
    const { id } = find(home.panels, call.req.param('id'), 'Panel')
    if (requestsByPanel.get(id) !== null) {
      hub.emitTo(`panel:${id}`, 'touch:voice:wake_word', {})
      startRequest(id)
    }
    return call.json({})
  })
}

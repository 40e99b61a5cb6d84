/*
 * Answers chat messages over the hub's sockets, and serves the chat history, the settings and the
 * spoken replies over HTTP. Typed text goes straight to `reply`, while the voice and wake word
 * events go through `answerSpeech`, which first puts a sample request in the chat. `reply` waits a
 * moment, gets the answer from `replyTo`, stores it in the conversation and only then emits it.
 * Conversations, spoken replies, settings and the request counter are variables of one `agent`
 * call, kept in memory and shared by its sockets and routes.
 */
import { randomUUID } from 'node:crypto'
import type { AgentConfig, AgentMessage } from '@/organiser/assistant/types'
import { replyTo } from './home/assistantRequests'
import type { Hub, HubSocket } from './hub'
import { allow, bodyOf, HubError } from './http'
import { loudness, speechSounds, toWav } from './media/sound'

/**
 * Milliseconds between the typing signal and the answer.
 */
const THINK_MS = 900
/**
 * The hub can't recognise words. Instead, `WAKE_FRAMES` blocks of sound in a row that are louder
 * than `MIN_LOUDNESS` count as the wake word.
 */
const MIN_LOUDNESS = 0.05
const WAKE_FRAMES = 3
/**
 * Milliseconds from the detected wake word to the sample request. With `THINK_MS` the answer comes
 * after about 3.4 seconds, well within `WAKE_PAUSE_MS`, so one socket can't start a second round
 * before the first is done.
 */
const LISTEN_MS = 2500
const WAKE_PAUSE_MS = 20_000
/**
 * The limit counts the replies to all users together.
 */
const MAX_SPOKEN_REPLIES = 20

interface Conversation {
  id: string
  /**
   * For a wall panel without a signed-in user, this holds the id of the panel.
   */
  userId: string
  createdAt: string
  messages: AgentMessage[]
}

/**
 * The hub has no speech recognition. It treats each spoken request as the next sentence in this
 * list, whatever the user has said.
 */
const sampleRequests = [
  'Turn on the living room lights',
  'What’s the temperature in the bedroom?',
  'Close the blinds in the living room',
]

/**
 * Besides the starting values, this sets which names a change of the settings may contain and the
 * type of each value.
 */
const defaultConfig: AgentConfig = {
  geminiApiKey: '',
  language: 'en',
  voiceEnabled: true,
  ttsVoice: 'en_US-lessac-medium',
  wakeWord: 'hey_yavo',
  autoListen: false,
  confirmActions: true,
}

/** The assistant that users write or speak to in the client. */
export function agent(hub: Hub) {
  const { api, files, home } = hub
  const conversations: Conversation[] = []
  const spokenReplies = new Map<string, Buffer>()
  let requestCount = 0

  // Returns the one conversation of the socket's user or panel and creates it when there is none.
  // Two sockets of the same user therefore write to the same conversation, and the first message
  // after a deletion starts a new one.
  function conversationOf({ data }: HubSocket): Conversation {
    const userId = data.user?.id ?? data.panelId ?? ''
    const existingConversation = conversations.find(
      (conversation) => conversation.userId === userId,
    )
    if (existingConversation) return existingConversation
    const newConversation = {
      id: randomUUID(),
      userId,
      createdAt: new Date().toISOString(),
      messages: [],
    }
    conversations.push(newConversation)
    return newConversation
  }

  const addMessage = (
    socket: HubSocket,
    role: AgentMessage['role'],
    messageFields: Partial<AgentMessage>,
  ) => {
    const timestamp = new Date().toISOString()
    // `messageFields` comes last, so that its content replaces the empty default.
    const message = { id: randomUUID(), role, content: '', timestamp, ...messageFields }
    conversationOf(socket).messages.push(message)
    return message
  }

  /**
   * Sends the client the address of a spoken reply. Audio players can't send a sign-in token, so
   * only the random id in the address protects the reply.
   */
  function speak(socket: HubSocket, text: string) {
    const id = randomUUID()
    spokenReplies.set(id, toWav(speechSounds(text)))
    // A `Map` keeps the order of insertion, so its first key is the oldest reply. Adding the 21st
    // reply drops the first.
    if (spokenReplies.size > MAX_SPOKEN_REPLIES)
      spokenReplies.delete(spokenReplies.keys().next().value!)
    socket.emit('agent:tts', { url: `/api/agent/speech/${id}` })
  }

  function reply(socket: HubSocket, text: string, isSpoken: boolean, onDone = () => {}) {
    socket.emit('agent:typing', { isTyping: true })
    hub.after(THINK_MS, () => {
      // The conversation is looked up after the wait. If the user deletes it in the meantime, the
      // answer goes into a new one.
      const message = addMessage(socket, 'assistant', replyTo(home, text))
      socket.emit('agent:response', { message })
      if (isSpoken) speak(socket, message.content)
      onDone()
    })
  }

  /**
   * Adds the next of `sampleRequests` to the chat as if the user had said it, and replies to it.
   */
  function answerSpeech(socket: HubSocket, onDone?: () => void) {
    // The counter goes up after its use, so the requests have the indexes 0, 1, 2, 0 and so on,
    // across all sockets.
    const content = sampleRequests[requestCount++ % sampleRequests.length]!
    socket.emit('agent:response', { message: addMessage(socket, 'user', { content }) })
    reply(socket, content, true, onDone)
  }

  hub.onSocket<{ message?: unknown } | null>('agent:message', (payload, socket) => {
    const text = payload?.message
    if (typeof text !== 'string' || !text.trim()) {
      socket.emit('agent:error', { error: 'There was nothing to answer' })
      return
    }
    addMessage(socket, 'user', { content: text })
    reply(socket, text, true)
  })

  hub.onSocket('agent:voice', (_, socket) => answerSpeech(socket))
  // Only the number of bytes received is kept for each socket, not the sound. The weak keys let an
  // entry go together with its socket.
  const recordings = new WeakMap<HubSocket, number>()
  hub.onSocket('agent:voice:start', (_, socket) => recordings.set(socket, 0))
  hub.onSocket<Buffer>('agent:voice:audio', (piece, socket) => {
    recordings.set(socket, (recordings.get(socket) ?? 0) + piece.length)
  })
  hub.onSocket('agent:voice:stop', (_, socket) => {
    const bytes = recordings.get(socket)
    recordings.delete(socket)
    // Both a missing entry and a recording of 0 bytes count as silence.
    if (bytes) answerSpeech(socket)
    else socket.emit('agent:error', { error: 'I couldn’t hear anything' })
  })

  const wakeWordStates = new WeakMap<HubSocket, { loudFrames: number; restUntil: number }>()
  hub.onSocket<Buffer>('agent:wakeword:audio', (frame, socket) => {
    const state = wakeWordStates.get(socket) ?? { loudFrames: 0, restUntil: 0 }
    wakeWordStates.set(socket, state)
    if (Date.now() < state.restUntil) return
    // One quiet block starts the count again: loudness 0.06, 0.07, 0.04 leaves 0. A block of
    // exactly 0.05 is quiet too.
    state.loudFrames = loudness(frame) > MIN_LOUDNESS ? state.loudFrames + 1 : 0
    if (state.loudFrames < WAKE_FRAMES) return
    // The rest begins at the detection, not after the answer. Blocks that arrive during it are
    // dropped before they are measured.
    state.restUntil = Date.now() + WAKE_PAUSE_MS
    state.loudFrames = 0
    socket.emit('agent:wakeword:detected', {})
    hub.after(LISTEN_MS, () => {
      socket.emit('agent:wakeword:processing')
      answerSpeech(socket, () => socket.emit('agent:wakeword:done'))
    })
  })

  files.get('/agent/speech/:id', (call) => {
    const file = spokenReplies.get(call.req.param('id'))
    if (!file) throw new HubError(404, 'This answer is no longer kept')
    return call.body(new Uint8Array(file), 200, { 'Content-Type': 'audio/wav' })
  })
  let config = defaultConfig
  api.get('/agent/config', (call) => call.json(config))
  api.post('/agent/config', async (call) => {
    allow(call, 'resident', 'installer')
    const body = await bodyOf(call)
    const changes: Record<string, unknown> = {}
    // Names that the defaults don't have are ignored. Changes are collected first, so a value of
    // the wrong type, such as 'yes' for `voiceEnabled`, refuses the request and leaves all
    // settings as they were.
    for (const [name, defaultValue] of Object.entries(defaultConfig)) {
      if (!(name in body)) continue
      if (typeof body[name] !== typeof defaultValue) throw new HubError(400, `${name} is not valid`)
      changes[name] = body[name]
    }
    config = { ...config, ...changes }
    return call.json(config)
  })

  api.delete('/agent/conversations', (call) => {
    const userId = call.get('user')?.id
    const otherConversations = conversations.filter(
      (conversation) => conversation.userId !== userId,
    )
    // The other functions hold on to this same array, so its contents are replaced in place.
    conversations.splice(0, Infinity, ...otherConversations)
    return call.json({ success: true })
  })
  api.get('/agent/conversations', (call) =>
    call.json(conversations.filter(({ userId }) => userId === call.get('user')?.id)),
  )
  api.get('/agent/conversations/:id', (call) => {
    const conversation = conversations.find(
      ({ id, userId }) => id === call.req.param('id') && userId === call.get('user')?.id,
    )
    // Another user's conversation gets the same answer as an unknown id.
    if (!conversation) throw new HubError(404, 'Conversation not found')
    return call.json(conversation)
  })
}

/*
 * Keeps the chats, their messages, uploaded files and the presence of users in memory, and serves
 * them over HTTP routes and socket events. HTTP requests first establish the signed-in user, then
 * look only at chats which that user belongs to; socket events about a chat pass the same
 * membership test. New messages go through one function that appends to the chat and emits to the
 * members' rooms. A text message sent over the socket also starts a timed series in which the hub
 * reads, types and answers for one unconnected member. Unread counts come from comparing message
 * times with each member's last read time.
 */
import { randomUUID } from 'node:crypto'
import type { ChatMessage, Conversation, Person } from '@/organiser/people/types'
import { sampleReplies, sampleChats } from './home/chats'
import { pictureOfPerson } from './home/pictures'
import type { Home } from './home/home'
import type { Hub, HubSocket } from './hub'
import { bodyOf, HubError, type RequestContext } from './http'

/**
 * All three delays count from the moment the message arrives, not from each other, so they must
 * stay in ascending order. With these values the typing sign shows for 3000 - 1200 = 1800 ms.
 */
const READ_DELAY_MS = 700
const TYPING_DELAY_MS = 1200
const REPLY_DELAY_MS = 3000
const PAGE_SIZE = 50

interface Chat {
  id: string
  type: Conversation['type']
  name?: string
  members: string[]
  /**
   * Oldest first, since messages are only appended. Paging, the last message and `updatedAt`
   * depend on this order.
   */
  messages: ChatMessage[]
  /** When each member last read the chat, by user id. */
  lastReadTimes: Map<string, string>
}

/** Chats between users. The hub replies for users who aren't connected. */
export function people(hub: Hub) {
  const { api, files, home, emitTo } = hub
  const describe = (userId: string) => describePerson(home, userId)
  // `chatOf` runs right here and reaches `describe` through `message`, so `describe` must be
  // initialised above this line.
  const chats = sampleChats.map(chatOf)
  const attachments = new Map<string, File>()
  // What `personOf` lays over its defaults; a user without an entry appears as offline. This is
  // separate from `isConnected`: Jonas is listed as online here, but the hub still answers for him
  // while he has no socket.
  const presence = new Map<string, Partial<Person>>([
    ['anna', { status: 'online' }],
    ['ana-maria', { status: 'away' }],
    ['jonas', { status: 'online' }],
    ['milena', { status: 'dnd', customMessage: 'Back at two' }],
  ])

  function chatOf({ members, name, lines, unread = 0 }: (typeof sampleChats)[number]): Chat {
    const id = members.join('-with-')
    // The UTC date of yesterday puts the sample messages before anything sent from now on.
    const yesterday = new Date(Date.now() - 24 * 3600_000).toISOString().slice(0, 10)
    const messages = lines.map(([senderId, time, content], index) =>
      message(id, senderId, content, `${id}-${index}`, `${yesterday}T${time}:00.000Z`),
    )
    // Picks the last message before the unread ones. With 5 messages and `unread` 2, `at(-3)` is
    // the third, which leaves the fourth and fifth unread if their times are later. If `unread`
    // covers the whole chat, the result is an empty string, which sorts before every timestamp.
    const lastRead = messages.at(-1 - unread)?.createdAt ?? ''
    const lastReadTimes = new Map(members.map((member) => [member, lastRead]))
    return { id, type: name ? 'group' : 'direct', name, members, messages, lastReadTimes }
  }

  function message(
    conversationId: string,
    senderId: string,
    content: string,
    id: string = randomUUID(),
    createdAt = new Date().toISOString(),
  ): ChatMessage {
    // The names are copied into the message, so a later change to the account doesn't alter
    // messages that already exist.
    const { fullName, username } = describe(senderId)
    const sender = { fullName, username }
    return { id, conversationId, senderId, sender, type: 'text', content, createdAt }
  }

  const personOf = (userId: string): Person => ({
    ...describe(userId),
    userId,
    status: 'offline',
    presenceStatus: { zoneName: home.zoneOf(userId) },
    ...presence.get(userId),
  })

  // The result depends on the reader: their own messages never count as unread, and without a read
  // time all messages from others do. Timestamps are ISO strings in UTC, so comparing them as text
  // compares the times. An empty chat gets the year 1970 as `updatedAt` and therefore sorts last.
  const conversationOf = (chat: Chat, reader: string): Conversation => ({
    id: chat.id,
    type: chat.type,
    name: chat.name ?? null,
    participants: chat.members.map((userId) => ({
      userId,
      user: describe(userId),
      lastReadAt: chat.lastReadTimes.get(userId) ?? null,
    })),
    unreadCount: chat.messages.filter(
      ({ senderId, createdAt }) =>
        senderId !== reader && createdAt > (chat.lastReadTimes.get(reader) ?? ''),
    ).length,
    lastMessage: chat.messages.at(-1) ?? null,
    updatedAt: chat.messages.at(-1)?.createdAt ?? new Date(0).toISOString(),
  })

  /**
   * Returns a chat that this user takes part in. Any other chat is reported as not found, because
   * even its existence is private.
   */
  function chatFor(userId: string, id: unknown): Chat {
    const chat = chats.find((item) => item.id === id && item.members.includes(userId))
    if (!chat) throw new HubError(404, 'Conversation not found')
    return chat
  }

  // Without `except` the sender is included, so all clients in the sender's own room get the
  // message too.
  const emitToMembers = ({ members }: Chat, event: string, payload: object, except?: string) =>
    members.forEach((id) => id !== except && emitTo(`user:${id}`, event, payload))

  function addMessage(
    chat: Chat,
    senderId: string,
    content: string,
    extraFields: Partial<ChatMessage> = {},
  ) {
    // `extraFields` comes last so that an attachment can replace the type `text`.
    const newMessage = { ...message(chat.id, senderId, content), ...extraFields }
    chat.messages.push(newMessage)
    emitToMembers(chat, 'people:message', newMessage)
    return newMessage
  }

  function markRead(chat: Chat, userId: string) {
    const timestamp = new Date().toISOString()
    chat.lastReadTimes.set(userId, timestamp)
    emitToMembers(chat, 'people:read', { conversationId: chat.id, userId, timestamp })
  }

  // Socket.IO drops a room when its last socket leaves, so an existing room means at least one
  // connection.
  const isConnected = (userId: string) => hub.io.sockets.adapter.rooms.has(`user:${userId}`)

  function simulateReply(chat: Chat, to: string) {
    // At most one member answers, even in a group: the first in the list who is neither the sender
    // nor connected. If all others are connected, nothing is simulated.
    const from = chat.members.find((id) => id !== to && !isConnected(id))
    if (!from) return
    const setTyping = (isTyping: boolean) =>
      emitToMembers(
        chat,
        'people:typing',
        { conversationId: chat.id, userId: from, isTyping },
        from,
      )
    hub.after(READ_DELAY_MS, () => markRead(chat, from))
    hub.after(TYPING_DELAY_MS, () => setTyping(true))
    hub.after(REPLY_DELAY_MS, () => {
      setTyping(false)
      const replies = sampleReplies[from] ?? ['OK!']
      // Counts this member's earlier messages in the chat, samples included, to step through the
      // replies in turn. With 3 replies and 4 earlier messages, 4 % 3 = 1 selects the second
      // reply.
      const replyCount = chat.messages.filter(({ senderId }) => senderId === from).length
      addMessage(chat, from, replies[replyCount % replies.length]!)
    })
  }

  files.get('/uploads/:id', (call) => {
    const userId = call.req.param('id').replace(/^picture-of-/, '')
    return call.redirect(`/api/users/${encodeURIComponent(userId)}/image`)
  })
  api.get('/people', (call) => {
    // Called only for its check, which refuses requests without a user.
    signedInUserId(call)
    return call.json(home.users.map(({ id }) => personOf(id)))
  })
  api.get('/people/conversations', (call) => {
    const reader = signedInUserId(call)
    const ownChats = chats.filter(({ members }) => members.includes(reader))
    return call.json(
      ownChats
        .map((chat) => conversationOf(chat, reader))
        .sort((one, other) => other.updatedAt.localeCompare(one.updatedAt)),
    )
  })
  api.post('/people/conversations', async (call) => {
    const reader = signedInUserId(call)
    const { type, name, participantId, participantIds } = await bodyOf(call)
    // A missing `participantId` becomes a list holding `undefined`, which matches no user and ends
    // in the 400 below.
    const otherIds = Array.isArray(participantIds) ? participantIds.map(String) : [participantId]
    // The length needs its own test because `every` is true for an empty list.
    if (
      otherIds.length === 0 ||
      !otherIds.every((id) => home.users.some((user) => user.id === id))
    ) {
      throw new HubError(400, 'participantIds names people of this home')
    }
    const members = [...new Set([reader, ...(otherIds as string[])])]
    const isGroup = type === 'group'
    // `members` has no duplicates, so equal length plus inclusion means the same people in
    // whatever order. A direct chat is reused this way, while a group is created anew each time.
    const existingChat = chats.find(
      (chat) =>
        !isGroup &&
        chat.type === 'direct' &&
        chat.members.length === members.length &&
        members.every((id) => chat.members.includes(id)),
    )
    if (existingChat) return call.json(conversationOf(existingChat, reader))
    const chat: Chat = {
      id: randomUUID(),
      type: isGroup ? 'group' : 'direct',
      name: typeof name === 'string' ? name : undefined,
      members,
      messages: [],
      lastReadTimes: new Map(),
    }
    chats.push(chat)
    return call.json(conversationOf(chat, reader), 201)
  })

  api.get('/people/conversations/:id/messages', (call) => {
    const { messages } = chatFor(signedInUserId(call), call.req.param('id'))
    const { cursor, limit } = call.req.query()
    // The cursor is the id of a message, and the page ends just before it. With 120 messages and
    // the default size, the first page holds indexes 70 to 119; passing the id of message 70 then
    // gives 20 to 69. A limit that is absent, zero or not a number falls back to the default.
    const end = cursor ? messages.findIndex(({ id }) => id === cursor) : messages.length
    const start = Math.max(0, end - (Number(limit) || PAGE_SIZE))
    // An unknown cursor gives an `end` of -1, which `slice` would read as "all but the last".
    // Raising it to 0 returns an empty page instead. Each page is sent newest first.
    return call.json(messages.slice(start, Math.max(0, end)).reverse())
  })
  api.delete('/people/conversations/:id/messages', (call) => {
    const chat = chatFor(signedInUserId(call), call.req.param('id'))
    // Empties the shared array in place, so the history disappears for all members and not just
    // for the one who asked.
    chat.messages.length = 0
    emitToMembers(chat, 'people:messages:cleared', { conversationId: chat.id })
    return call.json({ success: true })
  })

  api.post('/people/conversations/:id/attachments', async (call) => {
    const sender = signedInUserId(call)
    const chat = chatFor(sender, call.req.param('id'))
    const form = await call.req.parseBody()
    const { file, content } = form
    if (!(file instanceof File)) throw new HubError(400, 'file is required')
    const storageKey = randomUUID()
    attachments.set(storageKey, file)
    const caption = typeof content === 'string' ? content : file.name
    const newMessage = addMessage(chat, sender, caption, {
      type: file.type.startsWith('image/') ? 'image' : 'file',
      metadata: { storageKey, fileName: file.name, fileSize: file.size },
    })
    return call.json(newMessage, 201)
  })
  api.get('/people/attachments/:messageId', (call) => {
    const reader = signedInUserId(call)
    // Searches only the reader's own chats. An unknown id, a message in somebody else's chat and a
    // message without a file all end in the same 404.
    const { metadata } =
      chats
        .filter(({ members }) => members.includes(reader))
        .flatMap(({ messages }) => messages)
        .find(({ id }) => id === call.req.param('messageId')) ?? {}
    if (!metadata?.storageKey) throw new HubError(404, 'Attachment not found')
    return call.json({ url: `/api/people/files/${metadata.storageKey}` })
  })
  /**
   * Images and downloads can't send a sign-in token, so the random key in the address is their only
   * protection.
   */
  files.get('/people/files/:key', async (call) => {
    const file = attachments.get(call.req.param('key'))
    if (!file) throw new HubError(404, 'File not found')
    // The type is the one given with the upload. `sandbox` makes a browser that opens the file as
    // a page block its scripts and treat it as a separate origin.
    return call.body(await file.arrayBuffer(), 200, {
      'Content-Type': file.type || 'application/octet-stream',
      'Content-Security-Policy': 'sandbox',
    })
  })

  /**
   * Listens for an event about a chat. Events from users who don't take part in the chat are
   * ignored.
   */
  function onChatEvent<P extends { conversationId: string }>(
    event: string,
    act: (chat: Chat, userId: string, payload: P) => void,
  ) {
    hub.onSocket<P | null>(event, (payload, { data }: HubSocket) => {
      const userId = data.user?.id
      const chat = chats.find(({ id }) => id === payload?.conversationId)
      // A chat is found only if the payload holds its id, so `payload` can't be null here. Sockets
      // without a user, such as those of panels, stop at the first test.
      if (userId && chat?.members.includes(userId)) act(chat, userId, payload!)
    })
  }
  onChatEvent<{ conversationId: string; content: unknown }>(
    'people:chat:message',
    (chat, userId, { content }) => {
      // Trimming only serves the test for blank text; the content is stored as it was sent.
      if (typeof content !== 'string' || !content.trim()) return
      addMessage(chat, userId, content)
      simulateReply(chat, userId)
    },
  )
  // `markRead` ignores the payload, so the read time comes from the hub's clock and not from the
  // client.
  onChatEvent('people:chat:read', markRead)
  onChatEvent<{ conversationId: string; isTyping: boolean }>(
    'people:chat:typing',
    (chat, userId, { isTyping }) =>
      emitToMembers(chat, 'people:typing', { conversationId: chat.id, userId, isTyping }, userId),
  )
  hub.onSocket<Partial<Person> | null>('people:status:set', (payload, { data }) => {
    const userId = data.user?.id
    const status = (['online', 'away', 'dnd', 'offline'] as const).find(
      (known) => known === payload?.status,
    )
    if (!userId || !status) return
    // A status sent without a message clears the earlier one: if Milena sends only `online`, "Back
    // at two" is replaced by null.
    const customMessage = payload?.customMessage ?? null
    const lastActiveAt = new Date().toISOString()
    const previousPresence = presence.get(userId)
    presence.set(userId, { ...previousPresence, status, customMessage, lastActiveAt })
    hub.emit('people:status', { userId, status, customMessage, lastActiveAt })
  })
}

/** Returns what other users may see of a user. */
export function describePerson(home: Home, userId: string) {
  // An id without an account still gets a description, with the id as username and no full name,
  // so messages from such a sender can be shown. The `picture-of-` prefix is what the
  // `/uploads/:id` route strips again.
  const account = home.users.find(({ id }) => id === userId)
  return {
    id: userId,
    username: account?.username ?? userId,
    fullName: account?.name ?? null,
    avatarImageId: pictureOfPerson(userId) && `picture-of-${userId}`,
  }
}

/** Returns the id of the signed-in user. Wall panels are refused, since they have no chats. */
function signedInUserId(call: RequestContext): string {
  const user = call.get('user')
  if (!user) throw new HubError(403, 'Only people write to each other')
  return user.id
}

/*
 * Works out who a conversation is with and what to call it. The lookups build on `othersIn`, which
 * removes the user's own entry from the participants; when nobody is left, the conversation counts
 * as one with the user themselves. The functions keep no state and leave their arguments
 * unchanged.
 */
import { parseRecords } from '@/core/parseRecords'
import type { ChatMessage, Conversation, Participant, Person } from './types'

export const conversationDefaults = {
  type: 'direct',
  participants: [],
  unreadCount: 0,
  updatedAt: '',
} satisfies Partial<Conversation>

export const withValidParticipants = (conversation: Conversation): Conversation => ({
  ...conversation,
  participants: parseRecords<Participant>(conversation.participants, 'userId'),
})

export const nameOf = ({ fullName, username }: Pick<Person, 'fullName' | 'username'>): string =>
  fullName || username

/**
 * With an undefined `myId` nobody is removed, so `partnerIn` then returns the first participant.
 */
const othersIn = ({ participants }: Conversation, myId: string | undefined): Participant[] =>
  participants.filter(({ userId }) => userId !== myId)

export const isWithSelf = (conversation: Conversation, myId: string | undefined): boolean =>
  myId !== undefined && othersIn(conversation, myId).length === 0

/**
 * Returns the other person in a direct conversation. If the user chats with themselves, returns the
 * user.
 */
export const partnerIn = (conversation: Conversation, myId: string | undefined) =>
  othersIn(conversation, myId)[0] ?? conversation.participants[0]

/** Returns the direct conversations, by the other person's id. */
export function directConversations(
  conversations: Conversation[],
  myId: string | undefined,
): Map<string, Conversation> {
  const conversationsByUserId = new Map<string, Conversation>()
  for (const conversation of conversations) {
    const partnerId = conversation.type === 'direct' && partnerIn(conversation, myId)?.userId
    // The first conversation with a person wins, and later ones are ignored. A conversation
    // without participants has no partner and is left out.
    if (partnerId && !conversationsByUserId.has(partnerId))
      conversationsByUserId.set(partnerId, conversation)
  }
  return conversationsByUserId
}

export function titleOf(conversation: Conversation, me: { id: string; name: string } | null) {
  const { type, name, participants } = conversation
  // The `name` of a direct conversation counts only while `me` is null.
  if (type === 'group' && name) return name
  if (!me) return name || 'Chat'
  const others = othersIn(conversation, me.id)
  if (others.length === 0) {
    const self = participants[0]?.user
    // The participant's own record comes before `me.name`, so a username 'me' wins over the name
    // 'Anna'.
    return (self && nameOf(self)) || me.name || 'Me'
  }
  return others.map(({ user }) => (user && nameOf(user)) || 'Unknown').join(', ')
}

/** Returns the message's text, or the name of its file if there is no text. */
export const textOf = ({ content, metadata, deletedAt }: ChatMessage): string =>
  deletedAt ? '' : content || metadata?.fileName || ''

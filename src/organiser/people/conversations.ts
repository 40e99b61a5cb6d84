import type { ChatMessage, Conversation } from './types'

/**
 * By person: the conversation that one has with them alone. All of one's conversations hold oneself,
 * so the one with oneself is that which holds nobody else.
 */
export function directConversations(
  conversations: Conversation[],
  myId: string | undefined,
): Map<string, Conversation> {
  const direct = new Map<string, Conversation>()
  for (const conversation of conversations) {
    if (conversation.type !== 'direct') continue
    const ids = conversation.participants.map(({ userId }) => userId)
    const partner = ids.find((id) => id !== myId) ?? myId
    if (partner && !direct.has(partner)) direct.set(partner, conversation)
  }
  return direct
}

/** What there is to read of a message: a file that came without words has its name. */
export const textOf = ({ content, metadata, deletedAt }: ChatMessage): string =>
  deletedAt ? '' : content || metadata?.fileName || ''

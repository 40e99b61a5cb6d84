export interface Person {
  userId: string
  username: string
  fullName?: string | null
  status: 'online' | 'away' | 'dnd' | 'offline'
  customMessage?: string | null
  /** Where the person is, when the hub knows. */
  presenceStatus?: { zoneName?: string | null } | null
  /** Set if the person has uploaded a picture. */
  avatarImageId?: string | null
  imageUrl?: string | null
  lastActiveAt?: string | null
}

export interface Participant {
  userId: string
  user?: Pick<Person, 'username' | 'fullName' | 'avatarImageId'> & { id: string }
  lastReadAt?: string | null
}

export interface Conversation {
  id: string
  type: 'direct' | 'group'
  name?: string | null
  imageUrl?: string | null
  participants: Participant[]
  /** The number of messages that the signed-in user hasn't read. */
  unreadCount?: number
  lastMessage?: ChatMessage | null
  updatedAt: string
}

export interface ChatMessage {
  id: string
  conversationId: string
  senderId: string
  sender?: Pick<Person, 'username' | 'fullName'>
  type: 'text' | 'image' | 'file'
  /** The text, or the caption of an attachment. Null once the message is deleted. */
  content: string | null
  metadata?: { storageKey?: string; fileName?: string; fileSize?: number } | null
  createdAt: string
  editedAt?: string | null
  deletedAt?: string | null
}

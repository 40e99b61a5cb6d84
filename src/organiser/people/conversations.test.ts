/*
 * Checks the titles of conversations, the lookup of direct conversations by user and the labels
 * for byte counts.
 */
import { expect, test } from 'vitest'
import { sizeLabel } from '@/shell/sizeLabel'
import { directConversations, titleOf } from './conversations'
import type { Conversation } from './types'

const me = { id: 'me', name: 'Anna' }
/**
 * The id is made of the joined member ids, so `['me', 'jo']` gives 'me,jo', and each username
 * equals its user's id.
 */
const conversationOf = (
  type: Conversation['type'],
  members: string[],
  name?: string,
): Conversation => ({
  id: members.join(),
  type,
  name,
  participants: members.map((id) => ({ userId: id, user: { id, username: id } })),
  updatedAt: '',
})

// The last case has a participant without `user`, which gives 'Unknown'. The case before it has no
// signed-in user.
test.each([
  [conversationOf('group', ['me', 'jo'], 'House'), me, 'House'],
  [conversationOf('group', ['me', 'jo', 'li']), me, 'jo, li'],
  [conversationOf('direct', ['me', 'jo']), me, 'jo'],
  [conversationOf('direct', ['me']), me, 'me'],
  [conversationOf('direct', ['me', 'jo']), null, 'Chat'],
  [{ ...conversationOf('direct', []), participants: [{ userId: 'gone' }] }, me, 'Unknown'],
])('a conversation’s title is its name or its other members', (conversation, user, title) => {
  expect(titleOf(conversation, user)).toBe(title)
})

test('the user’s conversation with themselves is listed under their own id', () => {
  const found = directConversations(
    [conversationOf('direct', ['me', 'jo']), conversationOf('direct', ['me'])],
    'me',
  )
  expect([found.get('jo')?.id, found.get('me')?.id]).toEqual(['me,jo', 'me'])
})

// Each unit is 1024 of the one below: 1536 / 1024 = 1.5, and 3,145,728 / 1024 / 1024 = 3.
test.each([
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [3_145_728, '3.0 MB'],
])('%i bytes are shown as %s', (bytes, label) => {
  expect(sizeLabel(bytes)).toBe(label)
})

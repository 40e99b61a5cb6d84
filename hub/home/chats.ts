/* The household's chats, and the replies that the hub sends for users who aren't connected. */

interface SampleChat {
  /**
   * User ids, which are also the senders in `lines` and the keys of `sampleReplies`.
   */
  members: string[]
  /** Only group chats have a name. */
  name?: string
  /** How many of the last messages are unread. */
  unread?: number
  /**
   * Oldest first, because `unread` counts from the end: with `unread: 2`, the messages of 17:40
   * and 17:41 are the unread ones. The time has no date.
   */
  lines: [sender: string, time: string, text: string][]
}

/**
 * `anna` is a member of all these chats, and the unread messages come from the other member.
 */
export const sampleChats: SampleChat[] = [
  {
    members: ['anna', 'ana-maria'],
    unread: 2,
    lines: [
      ['anna', '16:02', 'Did the plumber call back?'],
      ['ana-maria', '16:10', 'Yes, he comes on Thursday at nine.'],
      ['anna', '16:11', 'Perfect, I’ll let Milena know.'],
      ['ana-maria', '17:40', 'Can you open the garage for the delivery? I’m stuck in traffic.'],
      ['ana-maria', '17:41', 'It’s the new bookshelf for Mia'],
    ],
  },
  {
    members: ['anna', 'milena'],
    lines: [
      ['milena', '09:30', 'The blue vase in the hall has a crack. I have put it aside.'],
      ['anna', '09:34', 'Thank you! It had that before, don’t worry.'],
    ],
  },
  {
    members: ['anna', 'jonas'],
    lines: [['jonas', '20:15', 'Which switch is for the light on the terrace?']],
    unread: 1,
  },
  {
    members: ['anna', 'ana-maria', 'milena'],
    name: 'House',
    lines: [['ana-maria', '08:05', 'The bins go out tonight.']],
  },
]

/**
 * Replies by the id of the user who sends them. An id without an entry gives undefined, which the
 * `Record` type doesn't show. `tomaz` has replies although no sample chat includes him.
 */
export const sampleReplies: Record<string, string[]> = {
  'ana-maria': ['On my way, twenty minutes.', 'Sounds good!', 'Ask Mia, she had it last'],
  milena: ['All right, I’ll see to it.', 'Done already.', 'I have written it on the list.'],
  jonas: ['Thanks, that helps a lot!', 'Found it, thank you.', 'Shall I bring anything?'],
  tomaz: ['I can have a look on Friday.', 'Please send me a picture of it.'],
  anna: ['Yes, please.', 'I’m in a call, back in ten.', 'Good idea.'],
}

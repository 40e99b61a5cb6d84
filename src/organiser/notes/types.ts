export interface Note {
  id: string
  title: string
  /** Untrusted HTML from any user: render it only in `NoteEditor`. */
  content: string
  /** All users of this home can read it. */
  shared: boolean
  userId: string
  userName?: string | null
  updatedAt: string
}

export type NoteForm = Pick<Note, 'title' | 'content' | 'shared'>

export interface NoteImage {
  id: string
  imageUrl?: string | null
  thumbnailUrl?: string | null
}

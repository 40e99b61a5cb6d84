export interface Note {
  id: string
  title: string
  /** Markup, from whoever wrote it: only the editor shows it as such. */
  content: string
  /** Everybody at home may read it. */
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

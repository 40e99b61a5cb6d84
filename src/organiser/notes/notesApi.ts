import { apiPath, withQuery } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { parseRecords, isRecord, fillDefaults } from '@/core/parseRecords'
import { ApiError, apiDelete, apiJson, apiSend } from '@/core/transport'
import type { Note, NoteForm, NoteImage } from './types'

/** With more ids, the address of the request could become longer than servers accept. */
const IDS_PER_REQUEST = 150
const PARALLEL_REQUESTS = 4

const defaults = { title: '', content: '', shared: false, updatedAt: '' }

/** Requests all notes that the user may read, or only those that contain the search text. */
export async function readNotes(search = ''): Promise<Note[]> {
  const answer = await apiJson(search ? apiPath`/notes/search/${search}` : '/notes')
  return parseRecords<Note>(Array.isArray(answer) ? answer : [], 'id', defaults)
}

/** Creates a note and returns it, or null if the hub only confirms it, such as by "OK". */
export async function createNote(form: NoteForm): Promise<Note | null> {
  const answer = await apiSend<Note | null>('POST', '/notes', form)
  return answer?.id ? fillDefaults(answer, defaults) : null
}

/** Saves a note. Returns false if it has been deleted on the hub. */
export async function updateNote(id: string, form: NoteForm): Promise<boolean> {
  try {
    await apiSend('PUT', apiPath`/notes/${id}`, form)
    return true
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return false
    throw error
  }
}

export const deleteNote = (id: string) => apiDelete(apiPath`/notes/${id}`)

/** Requests the first cover photo of each note. */
export async function readFirstCovers(noteIds: string[]): Promise<Record<string, NoteImage[]>> {
  const covers: Record<string, NoteImage[]> = {}
  const starts = noteIds.map((_, index) => index).filter((index) => index % IDS_PER_REQUEST === 0)
  await eachLimited(starts, PARALLEL_REQUESTS, async (start) => {
    const ids = noteIds.slice(start, start + IDS_PER_REQUEST).join(',')
    const answer = await apiJson(withQuery('/notes/covers', { noteIds: ids }))
    for (const [id, cover] of Object.entries(isRecord(answer) ? answer : {})) {
      covers[id] = parseRecords<NoteImage>([cover], null)
    }
  })
  return covers
}

export async function readCovers(noteId: string): Promise<NoteImage[]> {
  const path = withQuery(apiPath`/notes/${noteId}/images`, { type: 'cover' })
  const answer = await apiJson<{ images?: unknown } | null>(path)
  return parseRecords<NoteImage>(answer?.images ?? [], 'id')
}

export const addCover = (noteId: string, file: File) => upload(noteId, file, 'cover')

export const removeCover = (noteId: string, imageId: string) =>
  apiSend('DELETE', apiPath`/notes/${noteId}/images/${imageId}`)

/** Uploads a picture of the note's text. Returns its address, or null if the hub sends none. */
export async function addPicture(noteId: string, file: File): Promise<string | null> {
  const answer = await upload(noteId, file)
  return answer?.filePath || answer?.imageUrl || null
}

function upload(noteId: string, file: File, type?: 'cover') {
  const body = new FormData()
  body.append('image', file)
  if (type) body.append('type', type)
  return apiJson<{ filePath?: string; imageUrl?: string } | null>(
    apiPath`/notes/${noteId}/images`,
    { method: 'POST', body },
  )
}

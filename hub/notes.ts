/*
 * Serves notes and their pictures from two arrays in memory, which are filled from `notesOfHome`
 * when `notes` is called. Routes reach existing notes through `readableNotes` or `readableNote`
 * when they read and through `ownNote` when they change something, so the access rules sit in
 * these helpers. Pictures point to their note by `noteId`, which is why deleting a note has to
 * remove them too.
 */
import { randomUUID } from 'node:crypto'
import { withoutTags } from '@/organiser/notes/noteText'
import type { Note, NoteForm } from '@/organiser/notes/types'
import { drawNoteCover, notesOfHome } from './home/notes'
import type { Hub } from './hub'
import { bodyOf, find, flagOf, HubError, textOf, type RequestContext } from './http'

/**
 * 20 MiB. A picture of exactly this size is still accepted.
 */
const PICTURE_BYTES = 20 * 1024 ** 2
const HOUR = 60 * 60 * 1000

/**
 * `content` is a `File` for an upload and SVG text for a drawn cover. The picture route tells them
 * apart by `typeof`.
 */
interface Picture {
  id: string
  noteId: string
  isCover: boolean
  content: File | string
}

/** Notes that belong to one user, or that are shared with everybody at home. */
export function notes({ api, files, home }: Hub) {
  // Ages count back from the start of the hub. `nameOf` can be used before its declaration only
  // because it is a hoisted function; as a `const` arrow function it would throw here.
  const list = notesOfHome.map(({ id, by, hoursAgo, title, content, shared }): Note => {
    const updatedAt = new Date(Date.now() - hoursAgo * HOUR).toISOString()
    return { id, title, content, shared, userId: by, userName: nameOf(by), updatedAt }
  })
  const pictures = notesOfHome.flatMap(({ id, covers = [] }) =>
    covers.map((name): Picture => {
      return { id: randomUUID(), noteId: id, isCover: true, content: drawNoteCover(name) }
    }),
  )

  function nameOf(userId: string) {
    return home.users.find(({ id }) => id === userId)?.name ?? userId
  }
  // The result is a new array, but it holds the stored notes themselves, so a change to one of
  // them is a change to `list`.
  const readableNotes = (call: RequestContext) => {
    const reader = signedInUserId(call)
    return list.filter(({ shared, userId }) => shared || userId === reader)
  }
  const readableNote = (call: RequestContext) =>
    find(readableNotes(call), call.req.param('id') ?? '', 'Note')
  // Somebody else's private note already fails in `readableNote`, like an unknown id. The 403 is
  // therefore reached only for shared notes of other users.
  function ownNote(call: RequestContext): Note {
    const note = readableNote(call)
    if (note.userId !== signedInUserId(call))
      throw new HubError(403, 'Only its author can change a note')
    return note
  }
  const coversOf = (noteId: string) =>
    pictures.filter((picture) => picture.isCover && picture.noteId === noteId).map(toResponse)

  api.get('/notes', (call) => call.json(newestFirst(readableNotes(call))))
  api.get('/notes/search/:text', (call) => {
    const words = call.req.param('text').toLowerCase()
    // Looks for the whole text as one piece, not word by word. Tags are removed first so that
    // markup doesn't match.
    const matchingNotes = readableNotes(call).filter(({ title, content }) =>
      `${title} ${withoutTags(content)}`.toLowerCase().includes(words),
    )
    return call.json(newestFirst(matchingNotes))
  })
  api.get('/notes/covers', (call) => {
    // Without `noteIds` this is a list with one empty text, so no cover is returned.
    const requestedIds = (call.req.query('noteIds') ?? '').split(',')
    // Starts from the readable notes, so ids of other notes are skipped silently. Notes without a
    // cover are missing from the result.
    const covers = readableNotes(call)
      .filter(({ id }) => requestedIds.includes(id))
      .flatMap(({ id }) =>
        coversOf(id)
          .slice(0, 1)
          .map((cover) => [id, cover] as const),
      )
    return call.json(Object.fromEntries(covers))
  })
  api.post('/notes', async (call) => {
    const userId = signedInUserId(call)
    const form = formOf(await bodyOf(call))
    const updatedAt = new Date().toISOString()
    const note = { id: randomUUID(), ...form, userId, userName: nameOf(userId), updatedAt }
    list.push(note)
    return call.json(note, 201)
  })
  api.put('/notes/:id', async (call) => {
    const note = ownNote(call)
    // `formOf` runs before anything is assigned, so an invalid body leaves the note as it was. The
    // form replaces all its fields: without `content`, the text becomes empty.
    Object.assign(note, formOf(await bodyOf(call)), { updatedAt: new Date().toISOString() })
    return call.json(note)
  })
  api.delete('/notes/:id', (call) => {
    const note = ownNote(call)
    list.splice(list.indexOf(note), 1)
    // `filter` returns a copy, so removing items from `pictures` inside the loop doesn't skip any.
    for (const picture of pictures.filter(({ noteId }) => noteId === note.id)) {
      pictures.splice(pictures.indexOf(picture), 1)
    }
    return call.json({ success: true })
  })

  api.get('/notes/:id/images', (call) => {
    const { id } = readableNote(call)
    const all = pictures.filter(({ noteId }) => noteId === id).map(toResponse)
    return call.json({ images: call.req.query('type') === 'cover' ? coversOf(id) : all })
  })
  api.post('/notes/:id/images', async (call) => {
    const { id: noteId } = ownNote(call)
    const { image, type } = await call.req.parseBody()
    // A form field that isn't an upload arrives as text, or not at all.
    if (!(image instanceof File)) throw new HubError(400, 'image is required')
    if (!image.type.startsWith('image/')) throw new HubError(415, `${image.name} is no picture`)
    if (image.size > PICTURE_BYTES) throw new HubError(413, 'This picture is too large')
    const picture = { id: randomUUID(), noteId, isCover: type === 'cover', content: image }
    pictures.push(picture)
    return call.json({ ...toResponse(picture), filePath: `/pictures/notes/${picture.id}` }, 201)
  })
  api.delete('/notes/:id/images/:imageId', (call) => {
    const { id } = ownNote(call)
    // Searching only this note's pictures keeps an author from deleting pictures of other notes by
    // id.
    const notePictures = pictures.filter(({ noteId }) => noteId === id)
    pictures.splice(pictures.indexOf(find(notePictures, call.req.param('imageId'), 'Picture')), 1)
    return call.json({ success: true })
  })
  /**
   * Images in a page can't send a sign-in token, so the random id in the address is their only
   * protection.
   */
  files.get('/pictures/notes/:id', async (call) => {
    const { content } = find(pictures, call.req.param('id'), 'Picture')
    const isDrawn = typeof content === 'string'
    // An SVG can contain scripts. `sandbox` stops them from running when the address is opened as
    // a page.
    return call.body(isDrawn ? content : await content.arrayBuffer(), 200, {
      'Content-Type': isDrawn ? 'image/svg+xml' : content.type,
      'Content-Security-Policy': 'sandbox',
    })
  })
}

const toResponse = ({ id }: Picture) => {
  const address = `/api/pictures/notes/${id}`
  return { id, imageUrl: address, thumbnailUrl: address }
}

/**
 * ISO dates in UTC have a fixed width, so comparing them as text orders them by time.
 */
const newestFirst = (notes: Note[]) =>
  notes.toSorted((one, other) => other.updatedAt.localeCompare(one.updatedAt))

/**
 * Copies only the known fields, so a body can't set the author or the id. The default replaces a
 * missing `content` but not `null`, which is refused.
 */
function formOf(body: Record<string, unknown>): NoteForm {
  const { content = '' } = body
  if (typeof content !== 'string') throw new HubError(400, 'content must be a text')
  return { title: textOf(body, 'title'), content, shared: flagOf(body, 'shared') }
}

/** Returns the id of the signed-in user. Wall panels are refused, since they have no notes. */
function signedInUserId(call: RequestContext): string {
  const user = call.get('user')
  if (!user) throw new HubError(403, 'Only people write notes')
  return user.id
}

import { reactive } from 'vue'
import { isRecord } from '@/core/parseRecords'
import type { Note, NoteForm } from './types'

/** A note that is being written, until the hub has saved it. */
export interface NoteDraft {
  /** Null until the hub has the note. */
  id: string | null
  form: NoteForm
  isSaving: boolean
  /**
   * True while the note waits for the connection. It is saved as soon as the hub can be reached.
   */
  isWaiting: boolean
  /** The error message if the hub refused to save the note. */
  refusal: string | null
  /** The text that was sent by a request without a response. The hub may have saved it or not. */
  unanswered: NoteForm | null
  /** The hub's version of the note on which the user's changes are based. */
  seen: NoteForm | null
  /**
   * A newer version that another device has saved meanwhile. The user has to choose one of the two.
   */
  newerVersion: NoteForm | null
  /** Another tab may be saving the note until this time, in milliseconds since 1970. */
  busyUntil: number
  /** The key under which this device stores the note until the hub has it. */
  storageKey: string | null
  /** True if this device has stored the latest text, so that it survives a reload. */
  isStored: boolean
}

const EMPTY_FORM: NoteForm = { title: '', content: '', shared: false }

export const formOf = ({ title, content, shared }: NoteForm): NoteForm => ({
  title,
  content,
  shared,
})

export const isSameForm = (one: NoteForm, other: NoteForm) =>
  one.title === other.title && one.content === other.content && one.shared === other.shared

/**
 * True if the user has changed the note. An empty paragraph at the end doesn't count, because the
 * editor adds it by itself.
 */
export function isChanged({ form, seen }: NoteDraft): boolean {
  const { title, content, shared } = seen ?? EMPTY_FORM
  const isSameContent = [content, `${content}<p></p>`].includes(form.content)
  return form.title !== title || form.shared !== shared || !isSameContent
}

/** Ignores spaces around the title, because hubs may trim it. */
const isSameText = (one: NoteForm, other: NoteForm | null) =>
  one.title.trim() === other?.title.trim() && one.content === other.content

export const newDraft = (draft: Partial<NoteDraft>): NoteDraft =>
  reactive({
    id: null,
    form: { ...EMPTY_FORM },
    isSaving: false,
    isWaiting: false,
    refusal: null,
    unanswered: null,
    seen: null,
    newerVersion: null,
    busyUntil: 0,
    storageKey: null,
    isStored: false,
    ...draft,
  })

/** Returns the fields of a draft that this device stores. The user's other tabs read them, too. */
export const storedFields = ({
  id,
  form,
  isWaiting,
  refusal,
  unanswered,
  seen,
  busyUntil,
}: NoteDraft) => {
  return { id, form, isWaiting, refusal, unanswered, seen, busyUntil }
}

/** Parses a stored draft. Returns null if it is invalid. */
export function parseStoredDraft(text: string | null): NoteDraft | null {
  try {
    const storedDraft = JSON.parse(text ?? '') as NoteDraft | null
    return isRecord(storedDraft?.form) ? storedDraft : null
  } catch {
    return null
  }
}

export function restoreDraft(storageKey: string, text: string | null): NoteDraft | null {
  const storedDraft = parseStoredDraft(text)
  return (
    storedDraft &&
    newDraft({
      ...storedFields(storedDraft),
      storageKey,
      isStored: true,
      isWaiting: !storedDraft.refusal,
      busyUntil: 0,
    })
  )
}

/**
 * Compares the draft with the hub's version of the note. If the user hasn't changed the text, the
 * draft takes over the hub's version. If the text was changed in both places, the hub's version is
 * stored in `draft.newerVersion`, so that the user can choose.
 */
export function mergeHubVersion(draft: NoteDraft, notes: Note[]) {
  const { form, seen, unanswered } = draft
  const hubNote = notes.find(({ id }) => id === draft.id)
  draft.newerVersion = null
  if (!hubNote) return
  // If the text was changed only here or only on the hub, merge both versions. The user has to
  // choose only if the text was changed in both places.
  if (seen && (isSameText(form, seen) || isSameText(hubNote, seen)))
    applyResponse(form, seen, hubNote)
  const isKnown = [form, seen, unanswered].some((known) => isSameText(hubNote, known))
  if (isKnown) draft.seen = formOf(hubNote)
  else draft.newerVersion = formOf(hubNote)
}

/**
 * Copies the fields of `answer` into the form, except for those that the user has changed since
 * `sent`.
 */
export function applyResponse(form: NoteForm, sent: NoteForm, answer: NoteForm) {
  if (form.title === sent.title) form.title = answer.title
  if (form.content === sent.content) form.content = answer.content
  if (form.shared === sent.shared) form.shared = answer.shared
}

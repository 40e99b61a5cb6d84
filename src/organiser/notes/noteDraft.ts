import { reactive } from 'vue'
import { isRecord } from '@/core/hubList'
import type { Note, NoteForm } from './types'

/** A note that is being written, from its first letter until the hub has it. */
export interface NoteDraft {
  /** Null until the hub has the note. */
  id: string | null
  form: NoteForm
  isSaving: boolean
  /** The note is saved as soon as the hub can be reached. */
  isWaiting: boolean
  /** Why the hub refused it. */
  refusal: string | null
  /** What was sent and never answered: the hub may have it or not. */
  unanswered: NoteForm | null
  /** The hub's version that this one is written upon. */
  seen: NoteForm | null
  /** Another one that came to the hub since: its author has to choose. */
  newer: NoteForm | null
  /** Until then another tab may be saving it. */
  busyUntil: number
  /** Where this device keeps it, from the first attempt to save it until the hub has it. */
  place: string | null
  /** It outlasts this page. */
  isKept: boolean
}

const NOTHING: NoteForm = { title: '', content: '', shared: false }

export const formOf = ({ title, content, shared }: NoteForm): NoteForm => ({
  title,
  content,
  shared,
})

export const isSameForm = (one: NoteForm, other: NoteForm) =>
  one.title === other.title && one.content === other.content && one.shared === other.shared

/** Whether somebody wrote on it since the hub had it. The editor adds an empty line by itself. */
export function isChanged({ form, seen }: NoteDraft): boolean {
  const { title, content, shared } = seen ?? NOTHING
  const isSameContent = [content, `${content}<p></p>`].includes(form.content)
  return form.title !== title || form.shared !== shared || !isSameContent
}

const isSameText = (one: NoteForm, other: NoteForm | null) =>
  one.title === other?.title && one.content === other.content

export const newDraft = (draft: Partial<NoteDraft>): NoteDraft =>
  reactive({
    id: null,
    form: { ...NOTHING },
    isSaving: false,
    isWaiting: false,
    refusal: null,
    unanswered: null,
    seen: null,
    newer: null,
    busyUntil: 0,
    place: null,
    isKept: false,
    ...draft,
  })

/** What this device keeps of it, and by which the tabs of its author know of each other's work. */
export const keptOf = ({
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

/** What a device has kept of a draft; null where that can't be read. */
export function recordIn(text: string | null): NoteDraft | null {
  try {
    const kept = JSON.parse(text ?? '') as NoteDraft | null
    return isRecord(kept?.form) ? kept : null
  } catch {
    return null
  }
}

export function draftIn(place: string, text: string | null): NoteDraft | null {
  const kept = recordIn(text)
  return (
    kept &&
    newDraft({ ...keptOf(kept), place, isKept: true, isWaiting: !kept.refusal, busyUntil: 0 })
  )
}

/** Where nothing was written, the hub's version is taken over; else `draft.newer` tells of it. */
export function compare(draft: NoteDraft, notes: Note[]) {
  const { form, seen, unanswered } = draft
  const now = notes.find(({ id }) => id === draft.id)
  draft.newer = null
  if (!now) return
  // Whom a note is shared with is no reason to ask.
  if (seen && (isSameText(form, seen) || isSameText(now, seen))) takeAnswer(form, seen, now)
  const isKnown = [form, seen, unanswered].some((known) => isSameText(now, known))
  if (isKnown) draft.seen = formOf(now)
  else draft.newer = formOf(now)
}

/** What was typed while the request was under way stays. */
export function takeAnswer(form: NoteForm, sent: NoteForm, answer: NoteForm) {
  if (form.title === sent.title) form.title = answer.title
  if (form.content === sent.content) form.content = answer.content
  if (form.shared === sent.shared) form.shared = answer.shared
}

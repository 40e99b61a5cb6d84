import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { reactive, ref } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { onSessionEnd, sameSession } from '@/core/session'
import { ApiError } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useToast } from '@/shell/useToast'
import { createNote, readNotes, updateNote } from './notesApi'
import type { Note, NoteForm } from './types'

const RETRY_MS = 10_000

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
}

const formOf = ({ title, content, shared }: NoteForm): NoteForm => ({ title, content, shared })

export const isSameForm = (one: NoteForm, other: NoteForm) =>
  one.title === other.title && one.content === other.content && one.shared === other.shared

const isSameText = (one: NoteForm, other: NoteForm | null) =>
  one.title === other?.title && one.content === other.content

/**
 * Notes that are being written. What was to be saved and couldn't be stays here, also when its
 * dialog and its page are closed, until the hub has it or its author gives it up.
 */
export const useNoteDrafts = defineStore('noteDrafts', () => {
  const unsaved = ref<NoteDraft[]>([])
  /** Grows when the hub has another version of a note than before, or than was known. */
  const saves = ref(0)
  const toast = useToast()

  function draftOf(note?: Note): NoteDraft {
    const kept = note && unsaved.value.find(({ id }) => id === note.id)
    return (
      kept ??
      reactive({
        id: note?.id ?? null,
        form: note ? formOf(note) : { title: '', content: '', shared: false },
        isSaving: false,
        isWaiting: false,
        refusal: null,
        unanswered: null,
        seen: note ? formOf(note) : null,
        newer: null,
      })
    )
  }

  /** Asked when somebody begins to write: another device may have changed the note since it was read. */
  async function renew(draft: NoteDraft) {
    draft.newer = null
    if (!draft.id || draft.isSaving) return
    const before = formOf(draft.form)
    try {
      const notes = await readNotes()
      // What has just been typed isn't interrupted: saving looks again.
      if (!draft.isSaving && isSameForm(before, draft.form)) compare(draft, notes)
    } catch (error) {
      console.error('Error looking up note:', error)
    }
  }

  /** Both versions stay, until it is saved again. */
  function postpone(draft: NoteDraft) {
    draft.newer = null
  }

  /** Ends the choice: what `draft.newer` held is given up, or what was written here. */
  function choose(draft: NoteDraft, isOwn: boolean) {
    draft.seen = draft.newer
    draft.newer = null
    if (isOwn || !draft.seen) return
    Object.assign(draft.form, draft.seen)
    draft.isWaiting = false
    discard(draft)
    saves.value++
  }

  function discard(draft: NoteDraft) {
    unsaved.value = unsaved.value.filter((other) => other !== draft)
  }

  /** Answers whether the hub has it now. A refusal is raised; without a connection it waits. */
  async function save(draft: NoteDraft): Promise<boolean> {
    if (draft.isSaving) return false
    const isSame = sameSession()
    draft.isSaving = true
    try {
      await send(draft)
      draft.isWaiting = false
      discard(draft)
      saves.value++
      return true
    } catch (error) {
      console.error('Error saving note:', error)
      if (!isSame()) return false
      draft.isWaiting = !draft.newer && isOutOfReach(error)
      draft.refusal = draft.isWaiting ? null : (error as Error).message || 'Failed to save note'
      if (!unsaved.value.includes(draft)) unsaved.value.push(draft)
      if (!draft.isWaiting) throw error
      later.start()
      return false
    } finally {
      draft.isSaving = false
    }
  }

  async function send(draft: NoteDraft) {
    if (draft.id || draft.unanswered) {
      const notes = await readNotes()
      draft.id ??= ownLike(notes, draft.unanswered!)
      compare(draft, notes)
      if (draft.newer) throw new Error('It has changed on the hub meanwhile. Open it to choose.')
    }
    const sent = formOf(draft.form)
    draft.unanswered = sent
    try {
      if (draft.id) await updateNote(draft.id, sent)
      else {
        const note = await createNote(sent)
        draft.id = note.id
        takeAnswer(draft.form, sent, note)
        Object.assign(sent, formOf(note))
      }
    } catch (error) {
      if (!isOutOfReach(error)) draft.unanswered = null
      throw error
    }
    draft.seen = sent
    draft.unanswered = null
  }

  async function retry() {
    for (const draft of unsaved.value.filter(({ isWaiting }) => isWaiting)) {
      const { title } = draft.form
      try {
        if (await save(draft)) toast.success(`“${title}” has been saved`)
      } catch (error) {
        toast.error(`“${title}” could not be saved: ${(error as Error).message}`)
      }
    }
  }

  // The connection may be back before live events are, or never have been quite gone.
  const later = useTimeoutFn(retry, RETRY_MS, { immediate: false })
  onHubConnect(() => void retry())
  onSessionEnd(() => {
    later.stop()
    unsaved.value = []
  })

  return { unsaved, saves, draftOf, renew, postpone, choose, discard, save }
})

/** No answer, or one that isn't the hub's: a proxy's, or the sign-in page of a train's network. */
function isOutOfReach(error: unknown): boolean {
  if (!(error instanceof ApiError)) return true
  return error.status < 400 || [502, 503, 504].includes(error.status)
}

function ownLike(notes: Note[], form: NoteForm): string | null {
  const me = useAuthStore().user?.id
  return notes.find((note) => note.userId === me && isSameForm(note, form))?.id ?? null
}

/** Where nothing was written, the hub's version is taken over; else `draft.newer` tells of it. */
function compare(draft: NoteDraft, notes: Note[]) {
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
function takeAnswer(form: NoteForm, sent: NoteForm, answer: NoteForm) {
  if (form.title === sent.title) form.title = answer.title
  if (form.content === sent.content) form.content = answer.content
  if (form.shared === sent.shared) form.shared = answer.shared
}

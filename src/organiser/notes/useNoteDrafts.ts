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
  /** What was sent as a new note and never answered: the hub may have it or not. */
  unanswered: NoteForm | null
}

const formOf = ({ title, content, shared }: NoteForm): NoteForm => ({ title, content, shared })

export const isSameForm = (one: NoteForm, other: NoteForm) =>
  one.title === other.title && one.content === other.content && one.shared === other.shared

/**
 * Notes that are being written. What was to be saved and couldn't be stays here, also when its
 * dialog and its page are closed, until the hub has it or its author gives it up.
 */
export const useNoteDrafts = defineStore('noteDrafts', () => {
  const unsaved = ref<NoteDraft[]>([])
  /** Grows with every note that the hub took. */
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
      })
    )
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
      draft.isWaiting = isOutOfReach(error)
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
    if (draft.unanswered) {
      draft.id = await findOwn(draft.unanswered)
      draft.unanswered = null
    }
    const sent = formOf(draft.form)
    if (draft.id) return updateNote(draft.id, sent)
    draft.unanswered = sent
    try {
      const note = await createNote(sent)
      draft.id = note.id
      takeAnswer(draft.form, sent, note)
    } catch (error) {
      if (!isOutOfReach(error)) draft.unanswered = null
      throw error
    }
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

  return { unsaved, saves, draftOf, discard, save }
})

/** No answer, or one that isn't the hub's: a proxy's, or the sign-in page of a train's network. */
function isOutOfReach(error: unknown): boolean {
  if (!(error instanceof ApiError)) return true
  return error.status < 400 || [502, 503, 504].includes(error.status)
}

async function findOwn(form: NoteForm): Promise<string | null> {
  const me = useAuthStore().user?.id
  const notes = await readNotes()
  return notes.find((note) => note.userId === me && isSameForm(note, form))?.id ?? null
}

/** What was typed while the request was under way stays. */
function takeAnswer(form: NoteForm, sent: NoteForm, answer: NoteForm) {
  if (form.title === sent.title) form.title = answer.title
  if (form.content === sent.content) form.content = answer.content
  if (form.shared === sent.shared) form.shared = answer.shared
}

import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { onSessionEnd, sameSession } from '@/core/session'
import { ApiError } from '@/core/transport'
import { dropUnsaved, keepUnsaved, moveUnsaved, unsavedHere, unsavedPlace } from '@/core/unsaved'
import { useAuthStore } from '@/core/useAuthStore'
import { useToast } from '@/shell/useToast'
import {
  compare,
  draftIn,
  formOf,
  isChanged,
  isSameForm,
  keptOf,
  newDraft,
  recordIn,
  takeAnswer,
  type NoteDraft,
} from './noteDraft'
import { createNote, readNotes, updateNote } from './notesApi'
import type { Note, NoteForm } from './types'

const RETRY_MS = 10_000
/** By then the hub has answered, or the tab that asked it is gone. */
const BUSY_MS = 60_000

/** A note that is kept bears it wherever it is. */
const nameIn = (place: string | null) => place?.slice(place.lastIndexOf('/') + 1)

/**
 * Notes that are being written. What was to be saved and couldn't be stays here, also when its
 * dialog, its page or the whole program is closed, until the hub has it or its author gives it up.
 */
export const useNoteDrafts = defineStore('noteDrafts', () => {
  const unsaved = ref<NoteDraft[]>([])
  /** Grows when the hub has another version of a note than before, or than was known. */
  const saves = ref(0)
  const toast = useToast()

  function draftOf(note?: Note): NoteDraft {
    const kept = note && unsaved.value.find(({ id }) => id === note.id)
    return kept ?? newDraft(note ? { id: note.id, form: formOf(note), seen: formOf(note) } : {})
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
    if (draft.place) dropUnsaved(draft.place)
    draft.place = null
  }

  /** Of a note that is still open on this very page. */
  let openPlace: string | null = null

  /**
   * Phones close pages that nobody looks at. What is being written then waits for its author, who has
   * not yet said that it is to be saved. Answers what ends that.
   */
  function keepWhileAway(draft: NoteDraft): () => void {
    const place = draft.place || !isChanged(draft) ? null : newPlace()
    if (!place) return () => {}
    openPlace = place
    keepUnsaved(place, { ...keptOf(draft), refusal: 'The page was closed while you were writing.' })
    return () => {
      dropUnsaved(place)
      openPlace = null
    }
  }

  watch(
    unsaved,
    (drafts) => {
      for (const draft of drafts) {
        draft.place ??= newPlace()
        draft.isKept = draft.place !== null && keepUnsaved(draft.place, keptOf(draft))
      }
    },
    { deep: true },
  )

  const keptAt = (key: string) => unsaved.value.find(({ place }) => nameIn(place) === nameIn(key))

  /**
   * Its author is back: after a reload, a new sign-in, or a visit to another home. Or it has become
   * known which home this is.
   */
  function restore() {
    for (const [key, text] of unsavedHere()) {
      const draft = key === openPlace || keptAt(key) ? null : draftIn(key, text)
      if (draft) unsaved.value.push(draft)
    }
    unsaved.value.forEach(moveHome)
    void retry()
  }

  /** What this device can't keep as it is now stays where an earlier version of it may be. */
  function moveHome(draft: NoteDraft) {
    const { place, isKept } = draft
    const home = unsavedPlace()
    if (!home || !place || !isKept || place.startsWith(home)) return
    const key = home + nameIn(place)
    if (moveUnsaved(place, key)) draft.place = key
  }

  /** Another tab writes on it, saves it or has moved it. What was typed here meanwhile stays. */
  function follow(draft: NoteDraft, place: string, before: string | null, now: string) {
    const kept = recordIn(now)
    if (!kept) return
    const { form, ...state } = keptOf(kept)
    takeAnswer(draft.form, recordIn(before)?.form ?? form, form)
    Object.assign(draft, draft.isSaving ? null : state, { place })
    // Two that try at the same moment would make two notes of it.
    if (draft.isWaiting) retryIn(2 * RETRY_MS)
  }

  /** Answers whether the hub has it now. A refusal is raised; without a connection it waits. */
  async function save(draft: NoteDraft): Promise<boolean> {
    if (draft.isSaving) return false
    if (Date.now() < draft.busyUntil) {
      retryIn(RETRY_MS)
      return false
    }
    const isSame = sameSession()
    draft.isSaving = true
    draft.busyUntil = Date.now() + BUSY_MS
    // Before it is known how that ends: the page may be gone by then, or the sign-in.
    if (!unsaved.value.includes(draft)) unsaved.value.push(draft)
    try {
      // Whoever writes on a note that waits is told that it will be saved.
      do await send(draft, isSame)
      while (draft.isWaiting && !isSameForm(draft.form, draft.seen!))
      Object.assign(draft, { isWaiting: false, busyUntil: 0 })
      // Other tabs may have it open: they go on from what the hub has.
      if (draft.place) keepUnsaved(draft.place, keptOf(draft))
      discard(draft)
      saves.value++
      return true
    } catch (error) {
      console.error('Error saving note:', error)
      if (!isSame()) return false
      draft.isWaiting = !draft.newer && isOutOfReach(error)
      draft.refusal = draft.isWaiting ? null : (error as Error).message || 'Failed to save note'
      if (!draft.isWaiting) throw error
      retryIn(RETRY_MS)
      return false
    } finally {
      draft.isSaving = false
      draft.busyUntil = 0
    }
  }

  async function send(draft: NoteDraft, isSame: () => boolean) {
    if (draft.id || draft.unanswered) {
      const notes = await readNotes()
      // Nobody else saves it, and no other hub.
      if (!isSame()) throw new Error('Its author has signed out')
      draft.id ??= ownLike(notes, draft.unanswered!)
      compare(draft, notes)
      if (draft.newer)
        throw new Error('It was changed elsewhere in the meantime. Open it to choose a version.')
    }
    const { id } = draft
    const sent = formOf(draft.form)
    draft.unanswered = sent
    try {
      // Another device may have deleted it.
      if (id && !(await updateNote(id, sent))) draft.id = null
      if (!draft.id) {
        const note = await createNote(sent)
        draft.id = note.id
        takeAnswer(draft.form, sent, note)
        Object.assign(sent, formOf(note))
      }
    } catch (error) {
      if (!isOutOfReach(error)) Object.assign(draft, { id, unanswered: null })
      throw error
    }
    draft.seen = sent
    draft.unanswered = null
  }

  async function retry() {
    const isSame = sameSession()
    for (const draft of [...unsaved.value]) {
      if (!isSame()) return
      if (!draft.isWaiting) continue
      const { title } = draft.form
      try {
        if (await save(draft)) toast.success(`“${title}” has been saved`)
      } catch (error) {
        toast.error(`“${title}” could not be saved: ${(error as Error).message}`)
      }
    }
  }

  // The connection may be back before live events are, or never have been quite gone.
  let pause = RETRY_MS
  const later = useTimeoutFn(retry, () => pause, { immediate: false })
  function retryIn(ms: number) {
    pause = ms
    later.start()
  }
  onHubConnect(() => void retry())
  onSessionEnd(() => {
    later.stop()
    unsaved.value = []
  })
  watch(() => [useAuthStore().user, useAuthStore().hubId], restore, { immediate: true })
  globalThis.addEventListener?.('storage', ({ key, oldValue, newValue }) => {
    const draft = key && keptAt(key)
    if (!draft) return
    if (newValue !== null) follow(draft, key, oldValue, newValue)
    else if (draft.place === key) {
      // Another tab has saved it or given it up, or its author has signed out there.
      draft.isWaiting = false
      discard(draft)
      saves.value++
    }
  })

  return { unsaved, saves, draftOf, renew, postpone, choose, discard, keepWhileAway, save }
})

function newPlace(): string | null {
  const place = unsavedPlace()
  return place && `${place}note-${Date.now()}-${Math.random().toString(36).slice(2)}`
}

/** No answer, or one that isn't the hub's: a proxy's, or the sign-in page of a train's network. */
function isOutOfReach(error: unknown): boolean {
  if (!(error instanceof ApiError)) return true
  return error.status < 400 || [502, 503, 504].includes(error.status)
}

function ownLike(notes: Note[], form: NoteForm): string | null {
  const me = useAuthStore().user?.id
  return notes.find((note) => note.userId === me && isSameForm(note, form))?.id ?? null
}

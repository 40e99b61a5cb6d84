import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { onSessionEnd, sameSession } from '@/core/session'
import { ApiError } from '@/core/transport'
import {
  deleteUnsaved,
  keepUnsaved,
  moveUnsaved,
  unsavedEntries,
  unsavedKeyPrefix,
} from '@/core/unsaved'
import { useAuthStore } from '@/core/useAuthStore'
import { useToast } from '@/shell/useToast'
import {
  mergeHubVersion,
  restoreDraft,
  formOf,
  isChanged,
  isSameForm,
  storedFields,
  newDraft,
  parseStoredDraft,
  applyResponse,
  type NoteDraft,
} from './noteDraft'
import { createNote, readNotes, updateNote } from './notesApi'
import { withoutTags } from './noteText'
import type { Note, NoteForm } from './types'

const RETRY_MS = 10_000
/**
 * While one tab saves a note, the other tabs don't save it. After this time they do, because the
 * first tab may have been closed.
 */
const BUSY_MS = 60_000

const NOT_FOUND_TEXT =
  "The hub has accepted this note, but doesn't list it. Look for it before you save it again."

const NAME_PREFIX = 'note-'

/**
 * Returns the last part of a storage key, which identifies the note. The first part identifies the
 * home and can change, see `moveToHomeKey`.
 */
const draftNameIn = (storageKey: string | null) =>
  storageKey?.slice(storageKey.lastIndexOf('/') + 1)

/**
 * The notes that are being written. A note that couldn't be saved is stored on this device until
 * the hub has it or the user discards it, even if the page is closed meanwhile.
 */
export const useNoteDraftsStore = defineStore('noteDrafts', () => {
  const unsaved = ref<NoteDraft[]>([])
  /**
   * Grows whenever a note may have changed on the hub. The list of notes watches this number, and
   * reloads.
   */
  const changeCount = ref(0)
  const toast = useToast()

  function draftOf(note?: Note): NoteDraft {
    const unsavedDraft = note && unsaved.value.find(({ id }) => id === note.id)
    return (
      unsavedDraft ?? newDraft(note ? { id: note.id, form: formOf(note), seen: formOf(note) } : {})
    )
  }

  /**
   * Called when the user begins to edit a note: checks whether another device has changed it since
   * it was loaded.
   */
  async function checkForNewerVersion(draft: NoteDraft) {
    draft.newerVersion = null
    if (!draft.id || draft.isSaving) return
    const oldForm = formOf(draft.form)
    try {
      const notes = await readNotes()
      // Don't interrupt a user who has already begun to type. The versions are compared again
      // before saving.
      if (!draft.isSaving && isSameForm(oldForm, draft.form)) mergeHubVersion(draft, notes)
    } catch (error) {
      console.error('Error looking up note:', error)
    }
  }

  /** Closes the choice between two versions. The user is asked again at the next save. */
  function closeChoice(draft: NoteDraft) {
    draft.newerVersion = null
  }

  /** Keeps one of the two versions, the user's own or the hub's, and drops the other one. */
  function chooseVersion(draft: NoteDraft, isOwn: boolean) {
    draft.seen = draft.newerVersion
    draft.newerVersion = null
    if (isOwn || !draft.seen) return
    Object.assign(draft.form, draft.seen)
    draft.isWaiting = false
    discard(draft)
    changeCount.value++
  }

  function discard(draft: NoteDraft) {
    unsaved.value = unsaved.value.filter((other) => other !== draft)
    if (draft.storageKey) deleteUnsaved(draft.storageKey)
    draft.storageKey = null
  }

  /** The key under which `storeWhileHidden` has stored a note that is still open on this page. */
  let openNoteKey: string | null = null

  /**
   * Stores an open note while the page is in the background, because phones unload such pages.
   * After a reload the note is listed as unsaved. It isn't saved automatically, because the user
   * hadn't pressed "Save". Returns a function that removes the stored copy when the page is visible
   * again.
   */
  function storeWhileHidden(draft: NoteDraft): () => void {
    const newKey = draft.storageKey || !isChanged(draft) ? null : newStorageKey()
    if (!newKey) return () => {}
    openNoteKey = newKey
    keepUnsaved(newKey, {
      ...storedFields(draft),
      refusal: 'The page was closed while you were writing.',
    })
    return () => {
      deleteUnsaved(newKey)
      openNoteKey = null
    }
  }

  watch(
    unsaved,
    (drafts) => {
      for (const draft of drafts) {
        draft.storageKey ??= newStorageKey()
        draft.isStored =
          draft.storageKey !== null && keepUnsaved(draft.storageKey, storedFields(draft))
      }
    },
    { deep: true },
  )

  const draftAt = (key: string) =>
    unsaved.value.find(({ storageKey }) => draftNameIn(storageKey) === draftNameIn(key))

  /**
   * Loads the user's unsaved notes from this device, after a reload, a sign-in or a change of home.
   * Also called when the home's id becomes known, because it is a part of the notes' storage keys.
   */
  function restore() {
    for (const [key, text] of unsavedEntries()) {
      // Other features store their drafts under other names.
      if (!draftNameIn(key)?.startsWith(NAME_PREFIX)) continue
      const draft = key === openNoteKey || draftAt(key) ? null : restoreDraft(key, text)
      if (draft) unsaved.value.push(draft)
    }
    unsaved.value.forEach(moveToHomeKey)
    void retry()
  }

  /**
   * Moves a stored note to a key with the home's id, once this id is known. Does nothing if this
   * device couldn't store the latest text, because the old key may then hold an earlier version.
   */
  function moveToHomeKey(draft: NoteDraft) {
    const { storageKey, isStored } = draft
    const homePrefix = unsavedKeyPrefix()
    if (!homePrefix || !storageKey || !isStored || storageKey.startsWith(homePrefix)) return
    const key = homePrefix + draftNameIn(storageKey)
    if (moveUnsaved(storageKey, key)) draft.storageKey = key
  }

  /**
   * Takes over what another tab has stored for this note, except for fields that the user has
   * changed in this tab.
   */
  function applyOtherTab(
    draft: NoteDraft,
    storageKey: string,
    oldText: string | null,
    newText: string,
  ) {
    const storedDraft = parseStoredDraft(newText)
    if (!storedDraft) return
    const { form, ...state } = storedFields(storedDraft)
    applyResponse(draft.form, parseStoredDraft(oldText)?.form ?? form, form)
    Object.assign(draft, draft.isSaving ? null : state, { storageKey })
    // Wait longer than the other tab. If both tabs saved a new note at the same moment, the hub
    // would create two notes.
    if (draft.isWaiting) retryIn(2 * RETRY_MS)
  }

  /**
   * Saves a note. Returns true if the hub has stored it, or false if the note has to wait for the
   * connection or for another tab. Throws if the hub refuses the note.
   */
  async function save(draft: NoteDraft): Promise<boolean> {
    if (draft.isSaving) return false
    if (Date.now() < draft.busyUntil) {
      retryIn(RETRY_MS)
      return false
    }
    const isSame = sameSession()
    draft.isSaving = true
    draft.busyUntil = Date.now() + BUSY_MS
    // Store the note before the request, because the page may be closed or the session end before
    // the response.
    if (!unsaved.value.includes(draft)) unsaved.value.push(draft)
    try {
      // If the user went on typing while the note was waiting for the connection, save the new text
      // as well, because the dialog says that the note will be saved.
      do await send(draft, isSame)
      while (draft.isWaiting && !isSameForm(draft.form, draft.seen!))
      Object.assign(draft, { isWaiting: false, busyUntil: 0 })
      // Write the saved version into the stored entry before removing the entry. Other tabs that
      // have the note open listen for this change, and take over the saved version.
      if (draft.storageKey) keepUnsaved(draft.storageKey, storedFields(draft))
      discard(draft)
      changeCount.value++
      return true
    } catch (error) {
      console.error('Error saving note:', error)
      if (!isSame()) return false
      draft.isWaiting = !draft.newerVersion && isUnreachable(error)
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
      // If the user has signed out or changed to another home meanwhile, don't save the note in the
      // next user's name, or on another hub.
      if (!isSame()) throw new Error('Its author has signed out')
      draft.id ??= findOwnNote(notes, draft.unanswered!)?.id ?? null
      mergeHubVersion(draft, notes)
      if (draft.newerVersion)
        throw new Error('It was changed elsewhere in the meantime. Open it to choose a version.')
    }
    const { id } = draft
    const sentForm = formOf(draft.form)
    draft.unanswered = sentForm
    try {
      // If another device has deleted the note, create it again.
      if (id && !(await updateNote(id, sentForm))) draft.id = null
      if (!draft.id) {
        const created = await createNote(sentForm)
        const note = created ?? findNewNote(await readNotes(), sentForm)
        if (!note) {
          changeCount.value++
          // The hub has accepted the note, so each retry could create another one. There is no retry
          // after this status, see `isUnreachable`.
          throw new ApiError(NOT_FOUND_TEXT, 404)
        }
        draft.id = note.id
        applyResponse(draft.form, sentForm, note)
        Object.assign(sentForm, formOf(note))
      }
    } catch (error) {
      if (!isUnreachable(error)) Object.assign(draft, { id, unanswered: null })
      throw error
    }
    draft.seen = sentForm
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

  // Retry by a timer as well, because `onHubConnect` only reports the connection for live events.
  // Requests can work earlier, or fail although that connection was never lost.
  let retryDelay = RETRY_MS
  const retryTimer = useTimeoutFn(retry, () => retryDelay, { immediate: false })
  function retryIn(ms: number) {
    retryDelay = ms
    retryTimer.start()
  }
  onHubConnect(() => void retry())
  onSessionEnd(() => {
    retryTimer.stop()
    unsaved.value = []
  })
  watch(() => [useAuthStore().user, useAuthStore().hubId], restore, { immediate: true })
  globalThis.addEventListener?.('storage', ({ key, oldValue, newValue }) => {
    const draft = key && draftAt(key)
    if (!draft) return
    if (newValue !== null) applyOtherTab(draft, key, oldValue, newValue)
    else if (draft.storageKey === key) {
      // Another tab has saved or discarded the note, or the user has signed out there.
      draft.isWaiting = false
      discard(draft)
      changeCount.value++
    }
  })

  return {
    unsaved,
    changeCount,
    draftOf,
    checkForNewerVersion,
    closeChoice,
    chooseVersion,
    discard,
    storeWhileHidden,
    save,
  }
})

function newStorageKey(): string | null {
  const keyPrefix = unsavedKeyPrefix()
  return (
    keyPrefix && `${keyPrefix}${NAME_PREFIX}${Date.now()}-${Math.random().toString(36).slice(2)}`
  )
}

/**
 * True if there was no response, or one that isn't from the hub, such as a proxy's error or the
 * sign-in page of a public Wi-Fi.
 */
function isUnreachable(error: unknown): boolean {
  if (!(error instanceof ApiError)) return true
  return error.status < 400 || [502, 503, 504].includes(error.status)
}

const isOwnNote = ({ userId }: Note) => userId === useAuthStore().user?.id

const findOwnNote = (notes: Note[], form: NoteForm): Note | undefined =>
  notes.find((note) => isOwnNote(note) && isSameForm(note, form))

/**
 * Returns the note that was just created by a hub that responds only "OK". Older notes can have the
 * same words, so this is the newest one.
 */
function findNewNote(notes: Note[], form: NoteForm): Note | undefined {
  const words = wordsOf(form)
  const timeOf = ({ updatedAt }: Note) => new Date(updatedAt).getTime()
  return notes
    .filter((note) => isOwnNote(note) && wordsOf(note) === words)
    .toSorted((one, other) => timeOf(other) - timeOf(one))[0]
}

/** Returns only letters and digits, because hubs may trim the title or store other HTML. */
const wordsOf = ({ title, content }: NoteForm) =>
  `${title} ${withoutTags(content)}`.replace(/&#?\w+;|[^\p{L}\p{N}]/gu, '')

import { useTimeoutFn } from '@vueuse/core'
import { ref, shallowRef, watch } from 'vue'
import { latestWins, withTimeout } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { refreshWhenVisible } from '@/core/refreshWhenVisible'
import { readFirstCovers, readNotes } from './notesApi'
import type { Note, NoteImage } from './types'

const DEBOUNCE_MS = 350
/**
 * The list waits this long for the cover photos. If they came later, the cards would grow and move
 * under the user's finger.
 */
const COVERS_MS = 500

/** Loads all notes, or those that contain the search text. */
export function useNotesList() {
  const notes = shallowRef<Note[]>([])
  const covers = ref<Record<string, NoteImage[]>>({})
  const search = ref('')
  const isLoading = ref(false)
  const error = ref<string | null>(null)
  const latest = latestWins()

  async function load() {
    const isLatest = latest()
    isLoading.value = true
    error.value = null
    try {
      const allNotes = await readNotes()
      await showNotes(allNotes, isLatest)
    } catch (reason) {
      console.error('Error loading notes:', reason)
      if (isLatest()) error.value = (reason as Error).message || 'Failed to load notes'
    } finally {
      if (isLatest()) isLoading.value = false
    }
  }

  async function searchNotes() {
    const isLatest = latest()
    try {
      const foundNotes = await readNotes(search.value.trim())
      await showNotes(foundNotes, isLatest)
    } catch (reason) {
      console.error('Search error:', reason)
    } finally {
      if (isLatest()) isLoading.value = false
    }
  }

  async function showNotes(list: Note[], isLatest: () => boolean) {
    if (list.length > 0 && isLatest()) await withTimeout(COVERS_MS, loadCovers(list, isLatest))
    if (!isLatest()) return
    notes.value = list
    error.value = null
  }

  async function loadCovers(list: Note[], isLatest: () => boolean) {
    try {
      const foundCovers = await readFirstCovers(list.map(({ id }) => id))
      if (isLatest()) covers.value = foundCovers
    } catch (reason) {
      console.error('Failed to load cover images:', reason)
    }
  }

  const searchTimer = useTimeoutFn(searchNotes, DEBOUNCE_MS, { immediate: false })
  watch(search, (text) => {
    searchTimer.stop()
    if (text.trim()) searchTimer.start()
    else void load()
  })
  /**
   * Reloads the list without a spinner, because other users may have changed notes. The search text
   * still applies.
   */
  function reread() {
    if (error.value) void load()
    else if (!isLoading.value && !searchTimer.isPending.value) void searchNotes()
  }
  onHubConnect(reread)
  refreshWhenVisible(reread, 10 * 60_000)
  void load()

  return { notes, covers, search, isLoading, error, load }
}

import { useTimeoutFn } from '@vueuse/core'
import { ref, shallowRef, watch } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { readFirstCovers, readNotes } from './notesApi'
import type { Note, NoteImage } from './types'

const PAUSE_MS = 350

/** The notes on the screen: all of them, or what a search found. */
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
      const all = await readNotes()
      if (isLatest()) show(all)
    } catch (reason) {
      console.error('Error loading notes:', reason)
      if (isLatest()) error.value = (reason as Error).message || 'Failed to load notes'
    } finally {
      if (isLatest()) isLoading.value = false
    }
  }

  async function find() {
    const isLatest = latest()
    try {
      const found = await readNotes(search.value.trim())
      if (isLatest()) show(found)
    } catch (reason) {
      console.error('Search error:', reason)
    } finally {
      if (isLatest()) isLoading.value = false
    }
  }

  function show(list: Note[]) {
    notes.value = list
    error.value = null
    if (list.length > 0) void loadCovers(list)
  }

  async function loadCovers(list: Note[]) {
    try {
      const found = await readFirstCovers(list.map(({ id }) => id))
      if (notes.value === list) covers.value = found
    } catch (reason) {
      console.error('Failed to load cover images:', reason)
    }
  }

  const typing = useTimeoutFn(find, PAUSE_MS, { immediate: false })
  watch(search, (text) => {
    typing.stop()
    if (text.trim()) typing.start()
    else void load()
  })
  onHubConnect(() => {
    if (error.value) void load()
  })
  void load()

  return { notes, covers, search, isLoading, error, load }
}

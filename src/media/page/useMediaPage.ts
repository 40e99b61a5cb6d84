/*
 * Fills the Media page and keeps it current. Players, zones, panels and the library are requested
 * side by side when the page opens. Afterwards a timer polls the playback states, a slower refresh
 * rereads zones and panels, and a new connection to the hub repeats what may have been missed. The
 * library search has its own state, which is returned to the page; the other data stays in the
 * stores.
 */
import { useDocumentVisibility, useIntervalFn, useTimeoutFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { refreshWhenVisible } from '@/core/refreshWhenVisible'
import { usePanelsStore } from '@/panel/usePanelsStore'
import { reasonOf } from '@/ui/useActions'
import type { LibraryFilter } from '../types'
import { useMediaPlayersStore } from '../useMediaPlayersStore'
import { useAudioZonesStore } from '../zones/useAudioZonesStore'

const POLL_MS = 5000
const SEARCH_DELAY_MS = 400

/**
 * Loads the data of the Media page. The parts of the page are loaded separately: if one request
 * fails, the other parts are still shown.
 */
export function useMediaPage() {
  const media = useMediaPlayersStore()
  const library = useLibrarySearch()

  const loadPlaybackStates = () =>
    media.connectedPlayers.forEach(({ id }) => void media.fetchPlaybackState(id))
  // Ask for the states only after `initialize`, because the loop covers just the players that the
  // store knows by then.
  void media.initialize().then(loadPlaybackStates)
  const zones = useAudioZonesStore()
  void zones.initialize()
  // Ignore a failure here: the store keeps it in `error`, which the page shows.
  const panels = usePanelsStore()
  panels.loadPanels().catch(() => {})
  refreshWhenVisible(() => {
    void zones.reread()
    void panels.reread()
  }, 10 * 60_000)

  onHubConnect(() => {
    void media.initialize()
    // A library that loaded without an error is kept as it is.
    if (library.error.value) void library.load()
  })

  const page = useDocumentVisibility()
  // The timer keeps running while the page is hidden, but sends nothing.
  useIntervalFn(() => {
    if (page.value === 'visible') loadPlaybackStates()
  }, POLL_MS)

  return { library }
}

/**
 * Holds the filter and the state of the library search. Typing waits for a pause, while a change
 * of type loads at once.
 */
function useLibrarySearch() {
  const media = useMediaPlayersStore()
  const search = ref('')
  const mediaType = ref<NonNullable<LibraryFilter['mediaType']>>('')
  const loading = ref(false)
  const error = ref('')
  const latest = latestWins()

  async function load() {
    // This call already sends the current text, so a search that is still waiting would only
    // repeat it.
    searchTimer.stop()
    // If the request for `ra` ends after the one for `rai` has started, it must change neither
    // `error` nor `loading`, which now belong to `rai`.
    const isLatest = latest()
    loading.value = true
    error.value = ''
    try {
      await media.loadLibrary({ mediaType: mediaType.value, search: search.value })
    } catch (reason) {
      if (isLatest()) error.value = reasonOf(reason)
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  const searchTimer = useTimeoutFn(load, SEARCH_DELAY_MS, { immediate: false })
  watch(search, () => searchTimer.start())
  watch(mediaType, load)

  // Keep this call below `searchTimer`: `load` stops the timer first, and would throw if the
  // constant weren't initialized yet.
  void load()
  return { search, mediaType, loading, error, load }
}

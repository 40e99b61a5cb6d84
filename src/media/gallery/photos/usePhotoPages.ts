import { ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { onSessionEnd } from '@/core/session'
import type { GalleryPage } from '../galleryApi'
import type { CachePhotos } from '../photoCache'
import type { GalleryItem } from '../types'

const DEFAULT_ERROR = 'Failed to load gallery'

/** A list of photos that is loaded from the hub page by page, with `size` photos on each page. */
export function usePhotoPages(
  cachePhotos: CachePhotos,
  size: number,
  readPage: (page: number) => Promise<GalleryPage>,
) {
  const items = shallowRef<GalleryItem[]>([])
  const hasMore = ref(false)
  const loading = ref(false)
  const error = ref('')
  /** Why the next page could not be loaded. The pages before it stay in the list. */
  const moreError = ref('')

  const latest = latestWins()
  let page = 0
  /**
   * Photos that were removed since the last response. A response that is still on its way may
   * contain them, and `load` then leaves them out.
   */
  const removed = new Set<GalleryItem>()

  async function load(
    errorRef: typeof error,
    numbers: number[],
    onPhotos: (photos: GalleryItem[], pages: number) => void,
  ) {
    const isLatest = latest()
    loading.value = true
    error.value = moreError.value = ''
    try {
      const answers = await Promise.all(numbers.map((number) => readPage(number)))
      if (!isLatest()) return
      const photos = cachePhotos(answers.flatMap((answer) => answer.items))
      onPhotos(
        photos.filter((item) => !removed.has(item)),
        answers.at(-1)!.pages,
      )
      removed.clear()
    } catch (reason) {
      if (isLatest()) errorRef.value = (reason as Error).message || DEFAULT_ERROR
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /** Loads the first page again, and drops all others. */
  const restart = () =>
    load(error, [1], (first, pages) => {
      items.value = first
      page = 1
      hasMore.value = page < pages
    })

  /**
   * Loads the first `count` pages again. The photos after them stay in the list, so that the user
   * doesn't lose their place. They are removed only if the last loaded photo wasn't in the list:
   * other photos may then be missing between it and them.
   */
  const reloadPages = (errorRef: typeof error, count: number) =>
    load(errorRef, numbersUpTo(count), (first, pages) => {
      const last = first.length > 0 ? items.value.indexOf(first.at(-1)!) : -1
      const following = last < 0 ? [] : items.value.slice(last + 1)
      page = following.length === 0 ? count : Math.max(page, count)
      items.value = [...new Set([...first, ...following])]
      hasMore.value = page < pages
    })

  const countLoadedPages = () => Math.max(1, Math.ceil(items.value.length / size))

  /**
   * Loads new photos. They can be on any page, because the hub sorts photos by the time at which
   * they were taken.
   */
  const reload = () => reloadPages(error, countLoadedPages())

  /**
   * Loads the list's pages again, because other users may have deleted any photo, or added more
   * photos than fit on one page. If that fails, the photos stay, and the error is shown only if
   * there are none. It does nothing while another load is running, or while `moreError` is shown.
   */
  function reread() {
    if (loading.value || moreError.value) return
    void reloadPages(items.value.length > 0 ? ref('') : error, countLoadedPages())
  }

  /**
   * Loads the next page. It also loads the last loaded pages again: if photos were removed in the
   * meantime, later photos have moved forward to those pages, and would otherwise be skipped.
   * Photos that are already in the list aren't added twice.
   */
  function loadMore() {
    const next = page + 1
    const repeatedPages = Math.min(page, Math.max(1, Math.ceil(removed.size / size)))
    const numbers = numbersUpTo(next).slice(-repeatedPages - 1)
    return load(moreError, numbers, (photos, pages) => {
      const loadedPhotos = new Set(photos)
      const firstRepeated = items.value.findIndex((item) => loadedPhotos.has(item))
      const keptItems = firstRepeated < 0 ? items.value : items.value.slice(0, firstRepeated)
      items.value = [...new Set([...keptItems, ...photos])]
      page = next
      hasMore.value = page < pages
    })
  }

  function remove(photos: readonly GalleryItem[]) {
    for (const item of photos) removed.add(item)
    items.value = items.value.filter((item) => !removed.has(item))
  }

  function clear() {
    latest.drop()
    items.value = []
    hasMore.value = loading.value = false
    error.value = moreError.value = ''
    page = 0
    removed.clear()
  }
  onSessionEnd(clear)

  return {
    items,
    hasMore,
    loading,
    error,
    moreError,
    restart,
    reload,
    reread,
    loadMore,
    remove,
    clear,
  }
}

const numbersUpTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

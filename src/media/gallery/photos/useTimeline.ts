import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { onSessionEnd } from '@/core/session'
import { useAuthStore } from '@/core/useAuthStore'
import { PAGE, readTimeline, type MediaFilter } from '../galleryApi'
import type { AdoptItems } from '../sharedItems'
import type { GalleryItem } from '../types'

export type OwnerFilter = 'all' | 'mine' | 'shared'

const FAILED = 'Failed to load gallery'

/** All photos and films that somebody may see, loaded a page at a time. */
export function useTimeline(adopt: AdoptItems) {
  const auth = useAuthStore()
  const items = shallowRef<GalleryItem[]>([])
  const hasMore = ref(false)
  const loading = ref(false)
  const error = ref('')
  /** Why the next page didn't come: what is there already stays. */
  const moreError = ref('')
  const mediaFilter = ref<MediaFilter>('all')
  const ownerFilter = ref<OwnerFilter>('all')

  const latest = latestWins()
  let page = 0
  let removed = 0

  const isMine = ({ userId }: GalleryItem) => userId === auth.user?.id
  const shown = computed(() =>
    items.value.filter((item) => {
      if (mediaFilter.value !== 'all' && item.mediaType !== mediaFilter.value) return false
      if (ownerFilter.value === 'all') return true
      return ownerFilter.value === 'mine' ? isMine(item) : item.shared || !isMine(item)
    }),
  )

  async function load(failure: typeof error, read: (isLatest: () => boolean) => Promise<void>) {
    const isLatest = latest()
    loading.value = true
    error.value = moreError.value = ''
    try {
      await read(isLatest)
    } catch (reason) {
      if (isLatest()) failure.value = (reason as Error).message || FAILED
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  /** Reads the first page anew. What follows it stays, so that nobody loses his place. */
  const reload = () =>
    load(error, async (isLatest) => {
      const answer = await readTimeline(1, mediaFilter.value)
      if (!isLatest()) return
      const first = adopt(answer.items)
      const last = first.length > 0 ? items.value.indexOf(first.at(-1)!) : -1
      const following = last < 0 ? [] : items.value.slice(last + 1)
      if (following.length === 0) page = 1
      items.value = [...new Set([...first, ...following])]
      hasMore.value = page < answer.pages
    })

  /**
   * Whatever was deleted since has moved the later photos forward: some of them stand on pages that
   * were read already.
   */
  const loadMore = () =>
    load(moreError, async (isLatest) => {
      const next = page + 1
      const first = Math.max(1, next - Math.ceil(removed / PAGE))
      for (let number = first; number <= next; number++) {
        const answer = await readTimeline(number, mediaFilter.value)
        if (!isLatest()) return
        items.value = [...new Set([...items.value, ...adopt(answer.items)])]
        hasMore.value = answer.page < answer.pages
      }
      page = next
      removed = 0
    })

  function remove(item: GalleryItem) {
    if (!items.value.includes(item)) return
    items.value = items.value.filter((other) => other !== item)
    removed++
  }

  function empty() {
    items.value = []
    hasMore.value = false
    page = removed = 0
  }

  watch([mediaFilter, ownerFilter], () => {
    empty()
    void reload()
  })
  onHubConnect(() => {
    if (error.value && !loading.value) void reload()
  })
  onSessionEnd(() => {
    latest.drop()
    empty()
  })
  void reload()

  return reactive({
    items,
    shown,
    hasMore,
    loading,
    error,
    moreError,
    mediaFilter,
    ownerFilter,
    reload,
    loadMore,
    remove,
  })
}

export type Timeline = ReturnType<typeof useTimeline>

/*
 * Combines the paged list with two filters. The media filter goes to the hub with each request,
 * while the owner filter works only on photos already loaded, so a page may show few or none of
 * its photos.
 */
import { computed, reactive, ref, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { refreshWhenVisible } from '@/core/refreshWhenVisible'
import { useAuthStore } from '@/core/useAuthStore'
import { PAGE_SIZE, readTimeline, REREAD_MS, type MediaFilter } from '../galleryApi'
import type { CachePhotos } from '../photoCache'
import type { GalleryItem } from '../types'
import { usePhotoPages } from './usePhotoPages'

export type OwnerFilter = 'all' | 'mine' | 'shared'

/** The state of the timeline: all photos and films that the user may see, loaded page by page. */
export function useTimeline(cachePhotos: CachePhotos) {
  const auth = useAuthStore()
  const mediaFilter = ref<MediaFilter>('all')
  const ownerFilter = ref<OwnerFilter>('all')
  const pages = usePhotoPages(cachePhotos, PAGE_SIZE, (page) =>
    readTimeline(page, mediaFilter.value),
  )
  const { items, reload, reread, clear } = pages

  const isMine = ({ userId }: GalleryItem) => userId === auth.user?.id
  const visibleItems = computed(() =>
    items.value.filter((item) => {
      if (mediaFilter.value !== 'all' && item.mediaType !== mediaFilter.value) return false
      if (ownerFilter.value === 'all') return true
      // "Shared" includes the user's own shared photos, and everything owned by others.
      return ownerFilter.value === 'mine' ? isMine(item) : item.shared || !isMine(item)
    }),
  )

  watch([mediaFilter, ownerFilter], () => {
    // Clearing first drops a running request made with the old filter, and leaves an empty list,
    // so `reload` asks for page 1 only.
    clear()
    void reload()
  })
  onHubConnect(reread)
  refreshWhenVisible(reread, REREAD_MS)
  void reload()

  return reactive({ ...pages, visibleItems, mediaFilter, ownerFilter })
}

export type Timeline = ReturnType<typeof useTimeline>

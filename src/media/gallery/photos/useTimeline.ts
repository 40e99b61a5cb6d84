import { computed, reactive, ref, watch } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { onReturn } from '@/core/onReturn'
import { useAuthStore } from '@/core/useAuthStore'
import { PAGE, readTimeline, REREAD_MS, type MediaFilter } from '../galleryApi'
import type { AdoptItems } from '../sharedItems'
import type { GalleryItem } from '../types'
import { usePhotoPages } from './usePhotoPages'

export type OwnerFilter = 'all' | 'mine' | 'shared'

/** The state of the timeline: all photos and films that the user may see, loaded page by page. */
export function useTimeline(adopt: AdoptItems) {
  const auth = useAuthStore()
  const mediaFilter = ref<MediaFilter>('all')
  const ownerFilter = ref<OwnerFilter>('all')
  const pages = usePhotoPages(adopt, PAGE, (page) => readTimeline(page, mediaFilter.value))
  const { items, reload, reread, empty } = pages

  const isMine = ({ userId }: GalleryItem) => userId === auth.user?.id
  const shown = computed(() =>
    items.value.filter((item) => {
      if (mediaFilter.value !== 'all' && item.mediaType !== mediaFilter.value) return false
      if (ownerFilter.value === 'all') return true
      return ownerFilter.value === 'mine' ? isMine(item) : item.shared || !isMine(item)
    }),
  )

  watch([mediaFilter, ownerFilter], () => {
    empty()
    void reload()
  })
  onHubConnect(reread)
  onReturn(reread, REREAD_MS)
  void reload()

  return reactive({ ...pages, shown, mediaFilter, ownerFilter })
}

export type Timeline = ReturnType<typeof useTimeline>

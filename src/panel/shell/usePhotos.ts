import { useIntervalFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { withQuery } from '@/core/apiPath'
import { hubList } from '@/core/hubList'
import { apiJson } from '@/core/transport'
import { hubPictureUrl } from '@/shell/pictures'
import { useThisPanelStore } from '../useThisPanelStore'

const PHOTOS = 30

interface Photo {
  thumbnailUrl?: string | null
  url?: string | null
}

/** The household's photos behind the clock, one after another while the panel sleeps. */
export function usePhotos(isAsleep: () => boolean) {
  const self = useThisPanelStore()
  const photos = shallowRef<string[]>([])
  const index = ref(0)
  const wanted = computed(() => self.settings.screensaverSource === 'photos')

  async function load() {
    const query = withQuery('/gallery', { limit: PHOTOS, mediaType: 'image' })
    try {
      const answer = await apiJson<{ items?: unknown } | null>(query)
      photos.value = hubList<Photo>(answer?.items, null)
        .map(({ thumbnailUrl, url }) => hubPictureUrl(thumbnailUrl || url))
        .filter((address) => address !== null)
      index.value = 0
    } catch (error) {
      // Without photos the clock stands alone.
      console.warn('[PanelLayout] No photos:', error)
    }
  }

  // On opening, and again whenever there were none when they were due.
  watch(
    [wanted, isAsleep],
    () => {
      if (wanted.value && photos.value.length === 0) void load()
    },
    { immediate: true },
  )

  const slides = useIntervalFn(
    () => (index.value = (index.value + 1) % photos.value.length),
    () => 1000 * self.settings.screensaverSlideInterval,
    { immediate: false },
  )
  watch(
    () => wanted.value && isAsleep() && photos.value.length > 1,
    (move) => (move ? slides.resume() : slides.pause()),
  )

  return computed(() => (wanted.value ? photos.value[index.value] : undefined))
}

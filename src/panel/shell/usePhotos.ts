import { useIntervalFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { withQuery } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'
import { hubPictureUrl } from '@/shell/pictures'
import { useThisPanelStore } from '../useThisPanelStore'

const PHOTOS = 30
const REREAD_MS = 10 * 60_000

interface Photo {
  thumbnailUrl?: string | null
  url?: string | null
}

/**
 * Returns the address of the photo for the screensaver. While the panel is asleep, it changes at
 * regular intervals.
 */
export function usePhotos(isAsleep: () => boolean) {
  const self = useThisPanelStore()
  const photos = shallowRef<string[]>([])
  const index = ref(0)
  const wanted = computed(() => self.settings.screensaverSource === 'photos')

  async function load() {
    const query = withQuery('/gallery', { limit: PHOTOS, mediaType: 'image' })
    try {
      const answer = await apiJson<{ items?: unknown } | null>(query)
      const shown = photos.value[index.value]
      photos.value = parseRecords<Photo>(answer?.items, null)
        .map(({ thumbnailUrl, url }) => hubPictureUrl(thumbnailUrl || url))
        .filter((address) => address !== null)
      index.value = Math.max(0, photos.value.indexOf(shown!))
    } catch (error) {
      // Without photos, the screensaver only shows the clock.
      console.warn('[PanelLayout] No photos:', error)
    }
  }

  // Load the photos again from time to time, because a panel runs for years. A photo that was
  // deleted or is no longer shared must not stay on the wall.
  const isDue = () => wanted.value && (isAsleep() || photos.value.length === 0)
  const read = () => void (isDue() && load())
  watch([wanted, isAsleep], read, { immediate: true })
  useIntervalFn(read, REREAD_MS)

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

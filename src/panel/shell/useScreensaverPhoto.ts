import { useIntervalFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { withQuery } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'
import { hubPictureUrl } from '@/shell/pictures'
import { useThisPanelStore } from '../useThisPanelStore'

const PHOTO_LIMIT = 30
const REREAD_MS = 10 * 60_000

interface Photo {
  thumbnailUrl?: string | null
  url?: string | null
}

/**
 * Returns the address of the photo for the screensaver. While the panel is asleep, the photo
 * changes at regular intervals.
 */
export function useScreensaverPhoto(isAsleep: () => boolean) {
  const thisPanel = useThisPanelStore()
  const photos = shallowRef<string[]>([])
  const index = ref(0)
  const showsPhotos = computed(() => thisPanel.settings.screensaverSource === 'photos')

  async function load() {
    const query = withQuery('/gallery', { limit: PHOTO_LIMIT, mediaType: 'image' })
    try {
      const answer = await apiJson<{ items?: unknown } | null>(query)
      const currentPhoto = photos.value[index.value]
      photos.value = parseRecords<Photo>(answer?.items, null)
        .map(({ thumbnailUrl, url }) => hubPictureUrl(thumbnailUrl || url))
        .filter((address) => address !== null)
      index.value = Math.max(0, photos.value.indexOf(currentPhoto!))
    } catch (error) {
      // Without photos, the screensaver only shows the clock.
      console.warn('[PanelLayout] No photos:', error)
    }
  }

  // Load the photos again from time to time, because a panel runs for years. A photo that was
  // deleted or is no longer shared must not stay on the wall.
  const shouldLoad = () => showsPhotos.value && (isAsleep() || photos.value.length === 0)
  const loadIfNeeded = () => void (shouldLoad() && load())
  watch([showsPhotos, isAsleep], loadIfNeeded, { immediate: true })
  useIntervalFn(loadIfNeeded, REREAD_MS)

  const slideTimer = useIntervalFn(
    () => (index.value = (index.value + 1) % photos.value.length),
    () => 1000 * thisPanel.settings.screensaverSlideInterval,
    { immediate: false },
  )
  watch(
    () => showsPhotos.value && isAsleep() && photos.value.length > 1,
    (shouldAdvance) => (shouldAdvance ? slideTimer.resume() : slideTimer.pause()),
  )

  return computed(() => (showsPhotos.value ? photos.value[index.value] : undefined))
}

import { useIntervalFn } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { withQuery } from '@/core/apiPath'
import { hubList } from '@/core/hubList'
import { apiJson } from '@/core/transport'
import { panelConfigDefaults } from '../types'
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
  const wanted = computed(() => self.panelConfig.screensaverSource === 'photos')

  async function load() {
    const query = withQuery('/gallery', { limit: PHOTOS, mediaType: 'image' })
    const answer = await apiJson<{ items?: unknown } | null>(query).catch(() => null)
    photos.value = hubList<Photo>(answer?.items ?? [], null)
      .map(({ thumbnailUrl, url }) => thumbnailUrl || url)
      .filter((address): address is string => typeof address === 'string')
    index.value = 0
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
    () =>
      1000 *
      (self.panelConfig.screensaverSlideInterval || panelConfigDefaults.screensaverSlideInterval),
    { immediate: false },
  )
  watch([isAsleep, photos], () => {
    if (isAsleep() && photos.value.length > 1) slides.resume()
    else slides.pause()
  })

  return computed(() => (wanted.value ? photos.value[index.value] : undefined))
}

import { ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { apiPath } from '@/core/apiPath'
import { hubList } from '@/core/hubList'
import { apiJson } from '@/core/transport'
import { normalizeList, normalizeRoom } from '@/devices/model/normalizers'
import type { Room } from '@/devices/model/types'
import { hubPictureUrl } from '@/shell/pictures'

export const ROOMS_SHOWN = 4

interface EntityImage {
  imageType: string
  filePath: string
}
type RoomPictures = Partial<Record<string, string | null>>

/** The hub's name and picture, its rooms, and the pictures of the first of them. */
export function useOverview() {
  const { t } = useI18n()
  const name = ref('ZediRaro')
  const picture = ref<string | null>(null)
  const rooms = shallowRef<Room[]>([])
  const pictures = shallowRef<Record<string, RoomPictures>>({})
  const loading = ref(true)
  const error = ref<string | null>(null)

  async function load() {
    loading.value = true
    error.value = null
    try {
      const [settings, list] = await Promise.all([
        apiJson<{ name?: string; imageUrl?: string } | null>('/system/settings'),
        apiJson('/rooms'),
      ])
      rooms.value = normalizeList(list, normalizeRoom)
      name.value = settings?.name || name.value
      picture.value = hubPictureUrl(settings?.imageUrl)
      pictures.value = Object.fromEntries(
        await Promise.all(
          rooms.value.slice(0, ROOMS_SHOWN).map(async ({ id }) => [id, await picturesOf(id)]),
        ),
      )
    } catch (reason) {
      console.error(t('dashboard.failedLoadDashboard'), reason)
      error.value = (reason as Error).message
    } finally {
      loading.value = false
    }
  }

  async function picturesOf(room: string): Promise<RoomPictures> {
    try {
      const answer = await apiJson(apiPath`/rooms/${room}/images`)
      const images = hubList<EntityImage>(answer ?? [], 'filePath')
      return Object.fromEntries(
        images.map(({ imageType, filePath }) => [imageType, hubPictureUrl(filePath)]),
      )
    } catch (reason) {
      console.error(t('dashboard.failedLoadImages', { room }), reason)
      return {}
    }
  }

  void load()
  return { name, picture, rooms, pictures, loading, error, load }
}

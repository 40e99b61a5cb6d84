import { watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { parseRecords } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'
import type { Room } from '@/devices/model/types'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

interface RoomImage {
  imageType: string
  imageUrl?: string | null
}

const AT_ONCE = 4

/**
 * Loads the covers of rooms whose records have none, once for each room, and adds them to the
 * records.
 */
export function useMissingCovers(rooms: () => readonly Room[]) {
  const entities = useEntitiesStore()
  const asked = new Set<string>()

  async function readCover(id: string) {
    try {
      const answer = await apiJson(apiPath`/rooms/${id}/images`)
      const images = parseRecords<RoomImage>(answer ?? [], 'imageType')
      const cover = images.find(({ imageType, imageUrl }) => imageType === 'cover' && imageUrl)
      if (cover) entities.updateRoom(id, { coverImageUrl: cover.imageUrl })
    } catch (error) {
      console.error(`Error loading images for room ${id}:`, error)
    }
  }

  watch(
    () => rooms().filter(({ id, coverImageUrl }) => !coverImageUrl && !asked.has(id)),
    (bare) => {
      for (const { id } of bare) asked.add(id)
      void eachLimited(bare, AT_ONCE, ({ id }) => readCover(id))
    },
    { immediate: true },
  )
}

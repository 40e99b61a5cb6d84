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

const CONCURRENT_REQUESTS = 4

/**
 * Loads the cover of each room whose record has none, and adds the cover to the record. Each room
 * is only requested once.
 */
export function useMissingCovers(rooms: () => readonly Room[]) {
  const entities = useEntitiesStore()
  const requestedIds = new Set<string>()

  async function loadCover(id: string) {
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
    () => rooms().filter(({ id, coverImageUrl }) => !coverImageUrl && !requestedIds.has(id)),
    (roomsWithoutCover) => {
      for (const { id } of roomsWithoutCover) requestedIds.add(id)
      void eachLimited(roomsWithoutCover, CONCURRENT_REQUESTS, ({ id }) => loadCover(id))
    },
    { immediate: true },
  )
}

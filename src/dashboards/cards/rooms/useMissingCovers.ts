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
 * Loads the cover of each room whose record has none, and adds the cover to the record. When the
 * home is loaded again, these covers are missing again. They stay visible, and are requested again
 * because they may have changed. Rooms without a cover are only requested once.
 */
export function useMissingCovers(rooms: () => readonly Room[]) {
  const entities = useEntitiesStore()
  /** The address of each requested cover. It is empty if the room has none. */
  const covers = new Map<string, string>()

  async function loadCover(id: string) {
    try {
      const answer = await apiJson(apiPath`/rooms/${id}/images`)
      const images = parseRecords<RoomImage>(answer ?? [], 'imageType')
      const image = images.find(({ imageType, imageUrl }) => imageType === 'cover' && imageUrl)
      const coverImageUrl = image?.imageUrl ?? ''
      if (coverImageUrl === covers.get(id)) return
      covers.set(id, coverImageUrl)
      entities.updateRoom(id, { coverImageUrl })
    } catch (error) {
      console.error(`Error loading images for room ${id}:`, error)
    }
  }

  watch(
    () => rooms().filter(({ id, coverImageUrl }) => !coverImageUrl && covers.get(id) !== ''),
    (roomsWithoutCover) => {
      for (const { id } of roomsWithoutCover) {
        const coverImageUrl = covers.get(id)
        if (coverImageUrl) entities.updateRoom(id, { coverImageUrl })
        else covers.set(id, '')
      }
      void eachLimited(roomsWithoutCover, CONCURRENT_REQUESTS, ({ id }) => loadCover(id))
    },
    { immediate: true },
  )
}

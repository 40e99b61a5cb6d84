import { apiJson } from '@/core/transport'
import { normalizeList, normalizeRoom } from '@/devices/model/normalizers'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

/**
 * Loads the covers of all rooms again, because not every hub sends an event when a cover changes.
 */
export async function refreshRoomCovers() {
  const entities = useEntitiesStore()
  // If the rooms are still being loaded, their covers will be up to date anyway.
  if (!entities.loaded) return
  try {
    const rooms = normalizeList(await apiJson('/rooms'), normalizeRoom)
    for (const { id, coverImageUrl } of rooms) {
      const room = entities.getRoom(id)
      // Some hubs leave the covers out of this list. Then keep the covers that are known already.
      if (room && coverImageUrl !== undefined && room.coverImageUrl !== coverImageUrl) {
        entities.updateRoom(id, { coverImageUrl })
      }
    }
  } catch (error) {
    console.error('Error loading the covers of rooms:', error)
  }
}

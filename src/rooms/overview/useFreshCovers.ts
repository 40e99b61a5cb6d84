import { apiJson } from '@/core/transport'
import { normalizeList, normalizeRoom } from '@/devices/model/normalizers'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

/** Not every hub tells when a room gets another picture: they are read when the rooms are shown. */
export async function useFreshCovers() {
  const entities = useEntitiesStore()
  // What is being read just now is fresh.
  if (!entities.loaded) return
  try {
    const rooms = normalizeList(await apiJson('/rooms'), normalizeRoom)
    for (const { id, coverImageUrl } of rooms) {
      const known = entities.getRoom(id)
      // Hubs whose lists name no covers tell them room by room: what is known stays.
      if (known && coverImageUrl !== undefined && known.coverImageUrl !== coverImageUrl) {
        entities.updateRoom(id, { coverImageUrl })
      }
    }
  } catch (error) {
    console.error('Error loading the covers of rooms:', error)
  }
}

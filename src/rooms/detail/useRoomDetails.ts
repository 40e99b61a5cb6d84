import { whenever } from '@vueuse/core'
import { useRouter } from 'vue-router'
import { apiPath } from '@/core/apiPath'
import { onHubEvent } from '@/core/hubEvents'
import { ApiError, apiJson } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { normalizeRoom } from '@/devices/model/normalizers'
import type { Room } from '@/devices/model/types'
import { readEntityImages, type EntityImage } from '../editor/entityImages'

interface Details {
  /**
   * The room's own record. It has the floor and the number of devices, which may be missing in the
   * list of rooms.
   */
  room: Room | null
  images: EntityImage[]
  isGone: boolean
}

/** Loads a room's record and pictures. If the room doesn't exist, it redirects to the overview. */
export function useRoomDetails(id: string) {
  const router = useRouter()
  const path = apiPath`/rooms/${id}`

  async function readRoom(): Promise<Pick<Details, 'room' | 'isGone'>> {
    try {
      return { room: normalizeRoom(await apiJson<object>(path)), isGone: false }
    } catch (error) {
      if (error instanceof ApiError && error.status === 404) return { room: null, isGone: true }
      throw error
    }
  }

  async function readImages(): Promise<EntityImage[]> {
    try {
      return readEntityImages(await apiJson(`${path}/images`))
    } catch (error) {
      console.error('Error loading images:', error)
      return details.record.images
    }
  }

  const details = useHubRecord<Details>({
    initial: { room: null, images: [], isGone: false },
    async load() {
      const [room, images] = await Promise.all([readRoom(), readImages()])
      return { ...room, images }
    },
  })

  const reloadIfChanged = (changed: { id: string }) => {
    if (changed.id === id) void details.reload()
  }
  onHubEvent('room:updated', reloadIfChanged)
  onHubEvent('room:deleted', reloadIfChanged)

  // If the room was deleted, open the overview. `/rooms` would redirect to the page that was viewed
  // last, which is this one.
  whenever(
    () => details.record.isGone,
    () => void router.replace('/rooms/overview'),
  )

  return details
}

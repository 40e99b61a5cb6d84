/*
 * Gathers the overview's data in two stages: `home` gets the settings and the rooms, `shownRooms`
 * cuts the list, and the ids of those rooms are the key for `pictures`. The two requests of `home`
 * succeed or fail together, whereas a failed picture request costs only that room its pictures.
 */
import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { apiPath } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { normalizeList, normalizeRoom } from '@/devices/model/normalizers'
import type { Room } from '@/devices/model/types'
import { hubPictureUrl } from '@/shell/pictures'

export const ROOMS_SHOWN = 4

interface EntityImage {
  imageType: string
  filePath: string
}
type RoomPictures = Partial<Record<string, string | null>>

interface Home {
  name: string
  picture: string | null
  rooms: Room[]
}
const defaultHome: Home = { name: 'ZediRaro', picture: null, rooms: [] }

/**
 * Loads the hub's name and picture, the list of rooms, and the pictures of the first four rooms,
 * which the overview shows.
 */
export function useOverview() {
  const { t } = useI18n()

  const home = useHubRecord<Home>({
    initial: defaultHome,
    shallow: true,
    async load() {
      const [settings, list] = await Promise.all([
        apiJson<{ name?: string; imageUrl?: string } | null>('/system/settings'),
        apiJson('/rooms'),
      ])
      // An empty name also gets the default, because `||` is used and not `??`.
      return {
        name: settings?.name || defaultHome.name,
        picture: hubPictureUrl(settings?.imageUrl),
        rooms: normalizeList(list, normalizeRoom),
      }
    },
    log: t('dashboard.failedLoadDashboard'),
  })

  const shownRooms = computed(() => home.record.rooms.slice(0, ROOMS_SHOWN))
  const pictures = useHubRecord<Record<string, RoomPictures>>({
    initial: {},
    shallow: true,
    // For rooms a to e this is `a,b,c,d`, so a change to the fifth room leaves the key as it was.
    key: () => shownRooms.value.map(({ id }) => id).join(),
    load: async () =>
      Object.fromEntries(
        await Promise.all(shownRooms.value.map(async ({ id }) => [id, await picturesOf(id)])),
      ),
  })

  async function picturesOf(room: string): Promise<RoomPictures> {
    try {
      const answer = await apiJson(apiPath`/rooms/${room}/images`)
      const images = parseRecords<EntityImage>(answer ?? [], 'filePath')
      // If a room has two images of the same type, the later one in the answer wins.
      return Object.fromEntries(
        images.map(({ imageType, filePath }) => [imageType, hubPictureUrl(filePath)]),
      )
    } catch (reason) {
      console.error(t('dashboard.failedLoadImages', { room }), reason)
      // If the error went on from here, `Promise.all` would reject and no room would get its
      // pictures.
      return {}
    }
  }

  return { home, shownRooms, pictures }
}

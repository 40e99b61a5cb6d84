import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { reasonOf } from '@/ui/useActions'
import { useAsker } from '@/ui/useAsker'

/**
 * Cameras and Matter devices are made by the hub, in no room. Who adds one from a room's page looks for
 * it there: the answer is called as soon as the hub has it, also when the wizard has been closed.
 */
export function useNewDevices(integrationId: string, roomId?: string) {
  const entities = useEntitiesStore()
  const before = new Set(entities.devices.map(({ id }) => id))
  const asker = useAsker()()

  /** Others add devices, too, and the hub makes some by itself: theirs have other names. */
  async function findNew(names: readonly string[]): Promise<string[]> {
    await entities.refresh()
    const found = entities.devices.filter(
      (device) =>
        device.integrationId === integrationId &&
        !device.roomId &&
        !before.has(device.id) &&
        (names.length === 0 || names.includes(device.deviceName)),
    )
    if (found.length === 0) throw new Error("The hub doesn't list it yet")
    if (found.length > Math.max(names.length, 1)) throw new Error('There are several new devices')
    return found.map(({ id }) => id)
  }

  /** Not every hub tells at once which device it has made, but what it is called. */
  return async function putInRoom(names: readonly string[], deviceId?: string | null) {
    if (!roomId) return
    try {
      for (const id of deviceId ? [deviceId] : await findNew(names)) {
        if (!asker.isSame()) return
        await apiSend('PATCH', apiPath`/devices/${id}`, { roomId })
        entities.updateDevice(id, { roomId })
      }
    } catch (error) {
      asker.refused(`The device was added, but not to this room: ${reasonOf(error)}`)
    }
  }
}

import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { reasonOf } from '@/ui/useActions'
import { useRequestToasts } from '@/ui/useRequestToasts'

/**
 * Returns a function that puts new devices into the room from whose page they were added. Call this
 * function when the hub has created a camera or a Matter device, because the hub creates them
 * without a room. This also works after the wizard was closed.
 */
export function useRoomAssignment(integrationId: string, roomId?: string) {
  const entities = useEntitiesStore()
  const earlierIds = new Set(entities.devices.map(({ id }) => id))
  const toasts = useRequestToasts()()

  /**
   * Finds the devices that this user has just added, by their names. The list may have more new
   * devices, from other users or from the hub itself.
   */
  async function findNewDevices(names: readonly string[]): Promise<string[]> {
    await entities.refresh()
    const newDevices = entities.devices.filter(
      (device) =>
        device.integrationId === integrationId &&
        !device.roomId &&
        !earlierIds.has(device.id) &&
        (names.length === 0 || names.includes(device.deviceName)),
    )
    if (newDevices.length === 0) throw new Error("The hub doesn't list it yet")
    if (newDevices.length > Math.max(names.length, 1))
      throw new Error('There are several new devices')
    return newDevices.map(({ id }) => id)
  }

  /**
   * `deviceId` is missing if the hub hasn't returned the id of the new device. The device is then
   * found by its name.
   */
  return async function putInRoom(names: readonly string[], deviceId?: string | null) {
    if (!roomId) return
    try {
      for (const id of deviceId ? [deviceId] : await findNewDevices(names)) {
        if (!toasts.isSameSession()) return
        await apiSend('PATCH', apiPath`/devices/${id}`, { roomId })
        entities.updateDevice(id, { roomId })
      }
    } catch (error) {
      toasts.showError(`The device was added, but not to this room: ${reasonOf(error)}`)
    }
  }
}

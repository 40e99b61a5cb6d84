import { settingsOf } from '../home/deviceClasses'
import type { SentDevice } from '../home/home'
import type { Hub } from '../hub'

/** Adds a device that an integration has found. Returns false if the home already has it. */
export function addDevice({ home, emit }: Hub, newDevice: SentDevice): boolean {
  if (home.devices.some(({ id }) => id === newDevice.id)) return false
  const classPlan = home.deviceClasses.find(
    ({ deviceClass }) => deviceClass.classId === newDevice.deviceType,
  )
  const now = new Date().toISOString()
  const device = {
    ...newDevice,
    settings: classPlan ? settingsOf(newDevice, classPlan) : {},
    sortOrder: home.devices.length + 1,
    createdAt: now,
    updatedAt: now,
  }
  home.devices.push(device)
  emit('device:created', device)
  return true
}

/** A device as the picker lists it. */
export interface DevicePickerItem {
  id: string
  deviceName: string
  icon?: string | null
  room?: { roomName?: string | null } | null
}

/** By the name of the device or of its room. */
export function devicesFound(devices: DevicePickerItem[], search: string): DevicePickerItem[] {
  const text = search.trim().toLowerCase()
  if (!text) return devices
  return devices.filter(({ deviceName, room }) =>
    [deviceName, room?.roomName].some((name) => name?.toLowerCase().includes(text)),
  )
}

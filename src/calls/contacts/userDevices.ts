/** A phone, tablet or desktop browser on which a user runs the app. */
export interface UserDevice {
  id: string
  name?: string | null
  /** `mobile`, `tablet`; anything else is a desktop. */
  deviceType?: string | null
  platform?: string | null
  userId?: string | null
  user?: { name?: string | null } | null
  isOnline: boolean
  hasCamera?: boolean
  hasMicrophone?: boolean
}

const deviceKinds: Record<string, { name: string; icon: string }> = {
  mobile: { name: 'Phone', icon: 'smartphone' },
  tablet: { name: 'Tablet', icon: 'tablet_android' },
}
const desktop = { name: 'Desktop', icon: 'computer' }
const kindOf = ({ deviceType }: UserDevice) => deviceKinds[deviceType ?? ''] ?? desktop

export const deviceIcon = (device: UserDevice) => kindOf(device).icon

export function deviceLabel(device: UserDevice): string {
  if (device.name) return device.name
  const platform = device.platform ? `${device.platform} ` : ''
  return `${device.user?.name || 'User'}'s ${platform}${kindOf(device).name}`
}

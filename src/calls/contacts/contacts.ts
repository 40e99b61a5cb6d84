/*
 * Turns wall panels and users' devices into one common shape, so that a single list can show and
 * search both. A panel's status is looked up in a table, while an app is just online or offline;
 * both share one offline entry as their fallback. The search reads the finished contacts, which
 * keep their source record in `panel` or `device`.
 */
import type { TouchPanel } from '@/panel/types'
import { deviceIcon, deviceLabel, type UserDevice } from './userDevices'

type Tone = 'good' | 'warn' | 'off'

/** A wall panel or an app in the list of contacts. */
export interface Contact {
  key: string
  icon: string
  name: string
  /** The user of an app, or the room of a wall panel. */
  belongsTo?: string | null
  status: { text: string; tone: Tone }
  platform?: string | null
  /** The line below the name in the list. */
  detail: string
  panel?: TouchPanel
  device?: UserDevice
}

const offlineStatus = { text: 'Offline', tone: 'off' } as const
/**
 * A panel whose status is null or isn't listed here counts as offline.
 */
const panelStatuses: Partial<Record<string, Contact['status']>> = {
  ONLINE: { text: 'Online', tone: 'good' },
  SLEEPING: { text: 'Sleeping', tone: 'warn' },
}

export const panelContact = (panel: TouchPanel): Contact => ({
  key: `panel-${panel.id}`,
  icon: 'tablet_android',
  name: panel.name,
  belongsTo: panel.room?.roomName,
  status: panelStatuses[panel.status ?? ''] ?? offlineStatus,
  detail: panel.room?.roomName || '—',
  panel,
})

export const appContact = (device: UserDevice): Contact => ({
  key: `app-${device.id}`,
  icon: deviceIcon(device),
  name: deviceLabel(device),
  belongsTo: device.user?.name,
  status: device.isOnline ? { text: 'Online', tone: 'good' } : offlineStatus,
  platform: device.platform,
  detail: `${device.user?.name || '—'} · ${device.platform || device.deviceType || 'App'}`,
  device,
})

export function searchContacts(contacts: Contact[], search: string): Contact[] {
  // A blank search keeps the whole list, because every text includes the empty string.
  const searchText = search.trim().toLowerCase()
  return contacts.filter(({ name, belongsTo }) =>
    [name, belongsTo].some((text) => `${text ?? ''}`.toLowerCase().includes(searchText)),
  )
}

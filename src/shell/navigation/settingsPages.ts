/*
 * Holds the entries of the settings menu as two ordered lists, one for configuring the home and
 * one for general matters. The lists are plain data: useSettingsNav joins them, configuration
 * first, and takes the first entry whose path fits the current route to name the page.
 */
import type { MessageKey } from '@/locales'

export interface SettingsPage {
  path: string
  /**
   * A message key and not finished text, so that the label is translated at the moment it is used,
   * as useSettingsNav does with t().
   */
  label: MessageKey
  icon: string
  /**
   * Left out for ordinary pages, which makes it undefined and not false. Only the danger zone sets
   * it.
   */
  danger?: boolean
}

export const configurationPages: SettingsPage[] = [
  { path: '/settings/devices', label: 'settingsNav.roomsDevices', icon: 'devices' },
  {
    path: '/settings/integrations',
    label: 'settingsNav.integrations',
    icon: 'settings_input_component',
  },
  { path: '/settings/cameras', label: 'settingsNav.cameras', icon: 'videocam' },
  { path: '/settings/touch', label: 'settingsNav.touchPanels', icon: 'touch_app' },
  { path: '/settings/security', label: 'settingsNav.security', icon: 'shield_lock' },
  { path: '/settings/irrigation', label: 'settingsNav.irrigation', icon: 'sprinkler' },
  { path: '/settings/pool', label: 'settingsNav.pool', icon: 'pool' },
  { path: '/settings/energy', label: 'settingsNav.energy', icon: 'bolt' },
  { path: '/settings/media', label: 'settingsNav.media', icon: 'play_circle' },
  { path: '/settings/scenes', label: 'settingsNav.scenes', icon: 'theater_comedy' },
  { path: '/settings/routines', label: 'settingsNav.routines', icon: 'rule' },
  { path: '/settings/charts', label: 'settingsNav.charts', icon: 'monitoring' },
  { path: '/settings/matter-bridge', label: 'settingsNav.matterBridge', icon: 'device_hub' },
]

/**
 * Searched after configurationPages, so a path that fits entries in both lists gets its label from
 * the other one.
 */
export const generalPages: SettingsPage[] = [
  { path: '/settings/system', label: 'settingsNav.system', icon: 'dns' },
  { path: '/settings/users', label: 'settingsNav.users', icon: 'people' },
  { path: '/settings/agent', label: 'settingsNav.agent', icon: 'smart_toy' },
  { path: '/settings/backup', label: 'settingsNav.backup', icon: 'backup' },
  { path: '/settings/updates', label: 'settingsNav.updates', icon: 'system_update' },
  { path: '/settings/gallery', label: 'settingsNav.gallery', icon: 'photo_library' },
  { path: '/settings/logs', label: 'settingsNav.logs', icon: 'assignment' },
  { path: '/settings/danger', label: 'settingsNav.dangerZone', icon: 'warning', danger: true },
]

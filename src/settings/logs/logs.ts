export interface AuditLogEntry {
  id: string
  /** What was done, such as `device_created`. */
  action: string
  description: string
  userName?: string | null
  createdAt: string
}

export interface SystemLogEntry {
  id: string
  level: string
  message: string
  /** The part of the hub that wrote the entry. */
  service: string
  timestamp: string
}

const icons: [words: string[], icon: string][] = [
  [['create', 'add'], 'add_circle'],
  [['delete', 'remove'], 'delete'],
  [['update', 'edit'], 'edit'],
  [['login', 'auth'], 'login'],
  [['trigger', 'run'], 'play_arrow'],
]

/** Returns the icon for an action, such as `delete` for `device_deleted`. */
export const actionIcon = (action: string): string =>
  icons.find(([words]) => words.some((word) => action.includes(word)))?.[1] ??
  'radio_button_checked'

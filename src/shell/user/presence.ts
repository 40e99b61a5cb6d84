/**
 * Lists the presence states with their labels and dot colours; presenceDot gives an unknown or
 * missing status the same dot as `offline`.
 */
export const presenceChoices = [
  { value: 'online', label: 'Online', dot: 'bg-good' },
  { value: 'away', label: 'Away', dot: 'bg-warn' },
  { value: 'dnd', label: 'Do Not Disturb', dot: 'bg-bad' },
  { value: 'offline', label: 'Offline', dot: 'bg-faint' },
] as const

export const presenceDot = (status?: string | null) =>
  presenceChoices.find(({ value }) => value === status)?.dot ?? 'bg-faint'

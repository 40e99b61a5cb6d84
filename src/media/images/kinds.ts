/** The names of the kinds of records that can have pictures, and of the types of pictures. */
export const entityKinds: Record<string, { one: string; many: string }> = {
  room: { one: 'Room', many: 'Rooms' },
  dashboard: { one: 'Dashboard', many: 'Dashboards' },
  system: { one: 'System', many: 'System' },
  user: { one: 'User', many: 'Users' },
  note: { one: 'Note', many: 'Notes' },
}
const imageKinds: Record<string, string> = {
  avatar: 'Avatar',
  thumbnail: 'Thumbnail',
  cover: 'Cover',
  layout: 'Layout',
}

/** A kind that this client doesn't know is shown by the hub's name for it. */
export const entityLabel = (type: string) => entityKinds[type]?.one ?? type
export const imageLabel = (type: string) => imageKinds[type] ?? type

export const imageOptions = Object.entries(imageKinds).map(([value, label]) => ({ value, label }))

/**
 * Estimates the height of a group in rows of tiles. The heading and the space below it count as one
 * row.
 */
export const rowsOfGroup = ({ devices }: { devices: readonly unknown[] }) =>
  1 + Math.ceil(devices.length / 3)

/** About how many rows of tiles a group is high; its heading and the space below count as one. */
export const rowsOfGroup = ({ devices }: { devices: readonly unknown[] }) =>
  1 + Math.ceil(devices.length / 3)

/** The icons of common device types, for all lists. */
export const deviceTypeIcons: Record<string, string> = {
  light: 'lightbulb',
  switch: 'toggle_on',
  sensor: 'sensors',
  cover: 'blinds',
  thermostat: 'thermostat',
  camera: 'videocam',
  lock: 'lock',
  fan: 'mode_fan',
  outlet: 'power',
}

/**
 * Returns what to show if there is no icon with this name. In some homes the field contains a
 * device type instead.
 */
export const fallbackIcon = (icon: string) =>
  Object.hasOwn(deviceTypeIcons, icon) ? deviceTypeIcons[icon]! : 'devices'

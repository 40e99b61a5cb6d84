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
 * Returns the icon to show if `icon` isn't the name of an icon. In some homes this field contains a
 * device type, such as `outlet`.
 */
export const fallbackIcon = (icon: string) =>
  Object.hasOwn(deviceTypeIcons, icon) ? deviceTypeIcons[icon]! : 'devices'

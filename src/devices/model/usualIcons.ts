/** The symbols of the kinds of device that every list knows. */
export const usualIcons: Record<string, string> = {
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

/** Some homes name the kind of a device where its symbol should stand: what shows in its place. */
export const spareIcon = (icon: string) =>
  Object.hasOwn(usualIcons, icon) ? usualIcons[icon]! : 'devices'

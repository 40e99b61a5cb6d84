/** The values that a panel reports about itself. Those without a unit are true or false. */
export const panelSensorKeys: { key: string; label: string; icon: string; unit?: string }[] = [
  { key: 'online', label: 'Online', icon: 'wifi' },
  { key: 'battery', label: 'Battery', icon: 'battery_full', unit: '%' },
  { key: 'temperature', label: 'Temperature', icon: 'thermostat', unit: '°C' },
  { key: 'humidity', label: 'Humidity', icon: 'humidity_percentage', unit: '%' },
  { key: 'ambient_light', label: 'Ambient Light', icon: 'light_mode', unit: ' lux' },
  { key: 'proximity', label: 'Proximity', icon: 'sensors' },
  { key: 'screen_state', label: 'Screen', icon: 'screen_lock_portrait' },
  { key: 'screen_brightness', label: 'Brightness', icon: 'brightness_medium', unit: '%' },
  { key: 'presence', label: 'Presence', icon: 'person' },
  { key: 'volume', label: 'Volume', icon: 'volume_up', unit: '%' },
  { key: 'mute', label: 'Muted', icon: 'volume_off' },
  { key: 'disk_used_gb', label: 'Disk Used', icon: 'storage', unit: ' GB' },
  { key: 'disk_free_gb', label: 'Disk Free', icon: 'storage', unit: ' GB' },
]

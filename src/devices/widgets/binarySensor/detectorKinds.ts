/**
 * Detectors only report on or off. The words in their names decide which icon and texts are shown.
 */
export interface DetectorKind {
  words: string[]
  icon: string
  on: string
  off: string
  type: string
}

const kinds: DetectorKind[] = [
  {
    words: ['motion', 'occupancy'],
    icon: 'motion_sensor_active',
    on: 'Detected',
    off: 'Clear',
    type: 'Motion Sensor',
  },
  {
    words: ['door', 'window', 'contact'],
    icon: 'sensor_door',
    on: 'Open',
    off: 'Closed',
    type: 'Contact Sensor',
  },
  {
    words: ['smoke'],
    icon: 'detector_smoke',
    on: 'Detected!',
    off: 'Clear',
    type: 'Smoke Detector',
  },
  {
    words: ['water', 'leak', 'moisture'],
    icon: 'water_damage',
    on: 'Wet',
    off: 'Dry',
    type: 'Moisture Sensor',
  },
  {
    words: ['vibration'],
    icon: 'vibration',
    on: 'Detected',
    off: 'Still',
    type: 'Vibration Sensor',
  },
]

const otherKind: DetectorKind = {
  words: [],
  icon: 'circle_notifications',
  on: 'Active',
  off: 'Inactive',
  type: 'Binary Sensor',
}

/** Returns the first kind with a word that the device's name contains. */
export function detectorKind(deviceName?: string | null): DetectorKind {
  const name = (deviceName ?? '').toLowerCase()
  return kinds.find(({ words }) => words.some((word) => name.includes(word))) ?? otherKind
}

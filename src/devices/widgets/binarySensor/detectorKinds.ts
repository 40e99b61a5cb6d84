/**
 * Detectors only report on or off. The words in their names decide which icon and texts are shown.
 */
export interface DetectorKind {
  words: string[]
  icon: string
  onText: string
  offText: string
  type: string
}

const kinds: DetectorKind[] = [
  {
    words: ['motion', 'occupancy'],
    icon: 'motion_sensor_active',
    onText: 'Detected',
    offText: 'Clear',
    type: 'Motion Sensor',
  },
  {
    words: ['door', 'window', 'contact'],
    icon: 'sensor_door',
    onText: 'Open',
    offText: 'Closed',
    type: 'Contact Sensor',
  },
  {
    words: ['smoke'],
    icon: 'detector_smoke',
    onText: 'Detected!',
    offText: 'Clear',
    type: 'Smoke Detector',
  },
  {
    words: ['water', 'leak', 'moisture'],
    icon: 'water_damage',
    onText: 'Wet',
    offText: 'Dry',
    type: 'Moisture Sensor',
  },
  {
    words: ['vibration'],
    icon: 'vibration',
    onText: 'Detected',
    offText: 'Still',
    type: 'Vibration Sensor',
  },
]

const otherKind: DetectorKind = {
  words: [],
  icon: 'circle_notifications',
  onText: 'Active',
  offText: 'Inactive',
  type: 'Binary Sensor',
}

/** Returns the first kind with a word that the device's name contains. */
export function detectorKind(deviceName?: string | null): DetectorKind {
  const name = (deviceName ?? '').toLowerCase()
  return kinds.find(({ words }) => words.some((word) => name.includes(word))) ?? otherKind
}

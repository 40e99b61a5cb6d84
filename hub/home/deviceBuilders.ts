import {
  choice,
  device,
  valueDraft,
  flag,
  level,
  detection,
  pushButton,
  reading,
  text,
  type DeviceFields,
} from './valueBuilders'

/* Functions that create a device of each class, with the values of that class. */

const PERCENT_RANGE: [number, number, number] = [0, 100, 1]

export const light = (
  id: string,
  name: string,
  on: boolean,
  features: { brightness?: number; kelvin?: number; color?: string; dims?: boolean } = {},
  deviceFields: DeviceFields = {},
) =>
  device(
    'light',
    id,
    name,
    { icon: 'lightbulb', ...deviceFields },
    flag('on_off', 'On/Off', on),
    features.brightness !== undefined &&
      level('brightness', 'Brightness', features.brightness, PERCENT_RANGE),
    features.kelvin &&
      level('color_temp', 'Colour Temperature', features.kelvin, [2000, 6500, 50], 'K'),
    features.color && text('color', 'Colour', features.color, { loggingType: 'Setpoint' }),
    features.dims && valueDraft('dim_step', 'Dimming', 'object', null),
  )

/**
 * A socket or an appliance that can be switched. With `metered`, it also reports its power and
 * energy.
 */
export const switchDevice = (
  id: string,
  name: string,
  icon: string,
  on: boolean,
  metered = false,
  deviceFields: DeviceFields = {},
) =>
  device(
    'switch',
    id,
    name,
    { icon, ...deviceFields },
    flag('on_off', 'On/Off', on),
    metered && reading('active_power', 'Power', 0, 'W'),
    metered && counter('energy', 'Energy', 180 + id.length * 31, 'kWh'),
  )

export const counter = (key: string, name: string, value: number, unit: string) =>
  reading(key, name, value, unit, 2, { loggingType: 'Counter' })

/**
 * `position` is 0 for open and 100 for closed. Covers without a position can only be moved up and
 * down and stopped.
 */
export const cover = (
  id: string,
  name: string,
  position: number | null,
  deviceFields: DeviceFields = {},
  tilt?: number,
) =>
  device(
    tilt === undefined ? 'cover' : 'shade_tilt',
    id,
    name,
    { icon: 'roller_shades', deviceControl: 'cover', ...deviceFields },
    position !== null && level('position', 'Position', position, PERCENT_RANGE),
    tilt !== undefined && level('tilt', 'Slats', tilt, PERCENT_RANGE),
    pushButton('move_up', 'Up'),
    pushButton('move_down', 'Down'),
    pushButton('stop', 'Stop'),
  )

export const thermostat = (
  id: string,
  name: string,
  target: number,
  deviceFields: DeviceFields = {},
) =>
  device(
    'thermostat',
    id,
    name,
    { icon: 'thermostat', ...deviceFields },
    level('target_temperature', 'Target Temperature', target, [16, 24, 0.5], '°C'),
    reading('current_temperature', 'Room Temperature', target, '°C', 1),
    reading('valve_output', 'Valve', 0, '%'),
  )

/** A sensor that is on or off. Motion sensors report this as `occupancy`, all others as `state`. */
export const detector = (id: string, name: string, icon: string | null = null, on = false) =>
  device(
    'binary_sensor',
    id,
    name,
    { icon },
    /motion|occupancy/i.test(name)
      ? detection('occupancy', 'Occupancy', on)
      : detection('state', 'State', on),
    reading('battery', 'Battery', 90, '%', 0, { loggingType: 'None' }),
  )

export const airSensor = (id: string, name: string, co2 = false) =>
  device(
    'sensor',
    id,
    name,
    { icon: 'thermostat' },
    reading('temperature', 'Temperature', 21, '°C', 1),
    reading('humidity', 'Humidity', 45, '%'),
    co2 && reading('co2', 'CO2', 600, 'ppm'),
  )

export const camera = (id: string, name: string, deviceFields: DeviceFields = {}) =>
  device(
    'camera',
    id,
    name,
    {
      icon: 'videocam',
      integrationId: 'cameras',
      endpoint: {
        endpointType: 'camera',
        endpointLabel: name,
        available: true,
        protocolEndpointId: id,
      },
      ...deviceFields,
    },
    detection('motion_detected', 'Motion'),
  )

export const speaker = (id: string, name: string, volume: number) =>
  device(
    'media_player',
    id,
    name,
    { deviceControl: 'media', icon: 'speaker', integrationId: 'media' },
    choice('playback', 'Playback', 'idle', { idle: 'Idle', playing: 'Playing', paused: 'Paused' }),
    level('volume', 'Volume', volume, PERCENT_RANGE),
    text('title', 'Title', null, { modeSettable: false }),
  )

/**
 * Returns the addresses of a device's pictures. `levels` is the number of further pictures, which
 * show its states: with 4, a shutter is a quarter, half, three quarters and fully closed on them.
 */
export const pictureUrls = (id: string, levels = 0) => ({
  thumbnailUrl: `/api/pictures/devices/${id}`,
  statusThumbnailUrls: levels
    ? Array.from({ length: levels }, (_, index) => `/api/pictures/devices/${id}/${index + 1}`)
    : null,
})

/** A wall panel as a device: its sensors, its screen, and its battery and storage. */
export const wallPanel = (id: string, name: string, deviceFields: DeviceFields = {}) =>
  device(
    'touch_panel',
    id,
    name,
    { icon: 'tablet', integrationId: 'matter', ...deviceFields },
    level('screen_brightness', 'Screen Brightness', 60, PERCENT_RANGE),
    detection('online', 'Online', true),
    reading('battery', 'Battery', 100, '%'),
    reading('temperature', 'Temperature', 22.4, '°C', 1),
    reading('humidity', 'Humidity', 44, '%'),
    reading('ambient_light', 'Ambient Light', 180, 'lux'),
    detection('proximity', 'Proximity', false),
    detection('screen_state', 'Screen', true),
    detection('presence', 'Presence', false),
    reading('volume', 'Volume', 70, '%'),
    detection('mute', 'Muted', false),
    reading('disk_used_gb', 'Disk Used', 11.2, 'GB', 1),
    reading('disk_free_gb', 'Disk Free', 20.8, 'GB', 1),
  )

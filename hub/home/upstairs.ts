/*
 * Lists the devices of the upper floor in the state that suits a given time of day. The builders
 * create the devices one by one, and inRoom then copies each group with its room, its integration
 * and a sort order. The time of day only chooses starting values: whether the reading lamp, night
 * light and desk lamp are on, and whether the shutter is at 100 or 0. Nothing here follows the
 * clock afterwards, so another time needs another call.
 */
import {
  light,
  cover,
  thermostat,
  detector,
  airSensor,
  camera,
  pictureUrls,
} from './deviceBuilders'
import type { SentDevice } from './home'
import { flag, level, reading, choice, device, inRoom } from './valueBuilders'
import type { TimeOfDay } from './devices'

/**
 * The order within a room matters, because inRoom numbers the devices from 0 by their position.
 * Device ids are referred to elsewhere: the alarm zone finds `nursery-window` by its id, and the
 * value history looks for words such as "shutter" and "smoke" in ids to choose a daily routine.
 * Renaming a device can therefore change both. The desk lamp is on from 9 up to but not including
 * 18, so at 18 it's off. A `level` with a step of 0.5 shows one decimal place, one with a step of
 * 1 shows none. The studio fan passes null as its unit, since leaving it out would give "%".
 */
export const upstairs = ({ hour, dark, evening }: TimeOfDay): SentDevice[] => [
  ...inRoom('bedroom', 'matter', [
    light(
      'bedroom-ceiling',
      'Bedroom Ceiling Light',
      false,
      { brightness: 50, kelvin: 3000 },
      { shortName: 'Ceiling Light' },
    ),
    light(
      'reading-lamp',
      'Ana Maria’s Reading Lamp beside the Window',
      evening,
      { brightness: 25, kelvin: 2400 },
      { shortName: 'Reading Lamp', icon: 'table_lamp' },
    ),
    cover('bedroom-shutter', 'Bedroom Shutter', dark ? 100 : 0, {
      shortName: 'Shutter',
      icon: 'roller_shades',
      ...pictureUrls('bedroom-shutter', 4),
    }),
    device(
      'climate',
      'bedroom-ac',
      'Bedroom Air Conditioner',
      { shortName: 'Air Conditioner', icon: 'mode_cool' },
      flag('on_off', 'Power', false),
      level('target_temperature', 'Target Temperature', 20, [16, 30, 0.5], '°C'),
      reading('current_temperature', 'Room Temperature', 19.4, '°C', 1),
      choice('controller_mode', 'Mode', 2, {
        0: 'Auto',
        1: 'Heat',
        2: 'Cool',
        6: 'Fan Only',
        8: 'Dry',
      }),
      choice('fan_speed', 'Fan Speed', 1, { 0: 'Auto', 1: 'Quiet', 2: 'Medium', 3: 'Strong' }),
      flag('swing', 'Swing', true),
      flag('swing_horizontal', 'Horizontal Swing', false),
      reading('humidity', 'Humidity', 44, '%'),
    ),
    device(
      'fan',
      'ceiling-fan',
      'Ceiling Fan',
      { icon: 'mode_fan' },
      flag('on_off', 'On/Off', false),
      level('fan_speed_percentage', 'Speed', 35, [0, 100, 1]),
      flag('oscillation', 'Oscillation', false),
      choice('direction', 'Direction', 'forward', { forward: 'Downwards', reverse: 'Upwards' }),
    ),
  ]),
  ...inRoom('nursery', 'zigbee', [
    light(
      'night-light',
      'Night Light',
      dark,
      { brightness: 12, color: '#ffb347' },
      { icon: 'nightlight' },
    ),
    thermostat('nursery-heating', 'Mia’s Heating', 20.5, { shortName: 'Heating' }),
    airSensor('nursery-air', 'Mia’s Room Air', true),
    camera('nursery-camera', 'Nursery Camera'),
    detector('nursery-window', 'Mia’s Window'),
  ]),
  ...inRoom('bathroom', 'knx', [
    light('bathroom-mirror', 'Mirror Light', false, { brightness: 80 }),
    device(
      'fan',
      'bathroom-fan',
      'Bathroom Fan',
      { icon: 'mode_fan' },
      flag('on_off', 'On/Off', false),
    ),
    thermostat('bathroom-floor', 'Bathroom Floor Heating', 22.5, { shortName: 'Floor Heating' }),
    airSensor('bathroom-air', 'Bathroom Air'),
  ]),
  ...inRoom('landing', 'knx', [
    light('landing-light', 'Landing Light', false),
    detector('landing-smoke', 'Landing Smoke Detector'),
  ]),
  ...inRoom('studio', 'homeassistant', [
    light(
      'desk-lamp',
      'Desk Lamp',
      hour >= 9 && hour < 18,
      { brightness: 85, kelvin: 5000 },
      { icon: 'desk' },
    ),
    device(
      'fan',
      'studio-fan',
      'Studio Fan',
      { icon: 'mode_fan' },
      level('fan_speed', 'Speed', 0, [0, 3, 1], null),
    ),
    cover('roof-window', 'Roof Window', 100, { icon: 'roofing' }),
    device(
      'climate',
      'studio-heating',
      'Studio Heat Pump',
      { icon: 'heat_pump' },
      level('effective_target', 'Target Temperature', 20, [10, 28, 0.5], '°C'),
      reading('current_temperature', 'Room Temperature', 19.8, '°C', 1),
      reading('heating_output', 'Heating', 30, '%'),
      level('fan_speed', 'Fan Speed', 30, [0, 100, 1]),
    ),
  ]),
  ...inRoom('guest-room', 'zigbee', [
    light('guest-lamp', 'Guest Room Lamp', false, { brightness: 60 }, { shortName: 'Lamp' }),
    device('button', 'guest-button', 'Bedside Button', { icon: 'radio_button_checked' }),
  ]),
]

/*
 * Builds the starting records of the outdoor devices, and of the robot vacuum, which belongs to no
 * room. Each `inRoom` call takes a room id, an integration id and a list of devices, so a device's
 * place in the code decides both where it stands and how it is connected. The devices themselves
 * come from general builders or from shortcuts for common kinds such as lights, switches and
 * cameras. The time of day affects only two starting values: `dark` goes to the path lights and
 * `evening` to the Christmas tree.
 */
import {
  light,
  switchDevice,
  counter,
  cover,
  detector,
  camera,
  pictureUrls,
} from './deviceBuilders'
import type { SentDevice } from './home'
import { flag, pushButton, reading, detection, choice, text, device, inRoom } from './valueBuilders'
import type { TimeOfDay } from './devices'

/**
 * Creates new records at each call, which matters because `home.ts` later writes values and
 * settings straight into device records. Its `setValue` takes the first device with a matching id
 * and the first value with a matching key, so ids must be unique in the whole home and keys within
 * a device. Some ids are also used elsewhere: `floorPlan.ts` places pins by them, for example for
 * `pool-pump`, and `things.ts` has a drawing for `awning`. Rename them there too.
 */
export const garden = ({ dark, evening }: TimeOfDay): SentDevice[] => [
  ...inRoom('front-garden', 'knx', [
    device(
      'strike_lock',
      'garden-gate',
      'Garden Gate',
      { icon: null },
      flag('unlock', 'Open', false, { property_key: 'unlock' }),
    ),
    device(
      'doorbell',
      'doorbell',
      'Doorbell',
      { icon: 'doorbell' },
      detection('ringing', 'Ringing'),
      text('last_ring', 'Last Ring', '17:42', { modeSettable: false }),
    ),
    camera('front-door-camera', 'Front Door Camera'),
    light('path-lights', 'Path Lights', dark, {}, { icon: 'wall_lamp' }),
    detector('driveway-motion', 'Driveway Motion'),
  ]),
  ...inRoom('terrace', 'knx', [
    cover('awning', 'Terrace Awning', 0, { icon: 'storefront', ...pictureUrls('awning', 2) }),
    light(
      'terrace-lights',
      'Terrace Lights',
      false,
      { brightness: 45, color: '#ffd27f' },
      { icon: 'lightstrip' },
    ),
    switchDevice('christmas-tree', 'Christmas Tree', 'park', evening),
    switchDevice('summer-fridge', 'Summer Kitchen Fridge', 'kitchen', false, false, {
      enabled: false,
    }),
  ]),
  ...inRoom('lawn', 'knx', [
    device(
      'sensor',
      'weather-station',
      'Weather Station',
      { icon: 'partly_cloudy_day' },
      reading('temperature', 'Temperature', 3, '°C', 1),
      reading('humidity', 'Humidity', 80, '%'),
      reading('pressure', 'Pressure', 1014, 'hPa'),
      reading('illuminance', 'Lux', 0, 'lx'),
      reading('wind_speed', 'Wind', 8, 'km/h', 1),
      reading('rain_today', 'Rain today', 0, 'mm', 1),
    ),
    switchDevice('lawn-sprinklers', 'Lawn Sprinklers', 'sprinkler', false),
    switchDevice('bed-drip', 'Vegetable Bed Drip', 'potted_plant', false),
    detector('valve-box-leak', 'Valve Box Leak'),
    device(
      'sensor',
      'lawn-soil',
      'Lawn Soil',
      { icon: 'grass' },
      reading('humidity', 'Moisture', 46, '%'),
    ),
    device(
      'sensor',
      'rain-barrel',
      'Rain Barrel',
      { icon: 'water_full' },
      reading('level', 'Level', 72, '%'),
    ),
    camera('garden-camera', 'Garden Camera'),
    device(
      'power_meter',
      'solar-roof',
      'Solar Roof',
      { icon: 'solar_power' },
      reading('active_power', 'Power', 0, 'W'),
      counter('energy', 'Energy', 9871.2, 'kWh'),
    ),
  ]),
  ...inRoom('pool', 'knx', [
    switchDevice('pool-pump', 'Pool Pump', 'water_pump', false),
    switchDevice('chlorine-doser', 'Chlorine Doser', 'science', false),
    device(
      'sensor',
      'pool-water',
      'Pool Water',
      { icon: 'pool' },
      reading('temperature', 'Temperature', 6, '°C', 1),
      reading('ph', 'pH', 7.2, null, 2),
      reading('orp', 'Redox', 720, 'mV'),
    ),
  ]),
  ...inRoom(null, 'homeassistant', [
    device(
      'vacuum',
      'vacuum',
      'Robot Vacuum',
      { icon: 'vacuum' },
      choice('state', 'State', 'docked', {
        docked: 'Docked',
        cleaning: 'Cleaning',
        returning: 'Returning',
      }),
      reading('battery', 'Battery', 100, '%', 0, { loggingType: 'None' }),
      pushButton('locate', 'Locate'),
    ),
  ]),
]

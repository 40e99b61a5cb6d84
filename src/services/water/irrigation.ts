/*
 * Describes irrigation as plain data for the pages and forms that it shares with the pool: icons,
 * colours, presets, the alarm, the pause and the device roles to choose from. zoneState uses the
 * field names in the alarm and the pause as keys to read a zone's runtime. The water sources are a
 * record of their own, as WaterService has fields for sensors and outputs only.
 */
import type { WaterService, ZoneDevices } from './service'

/**
 * The string of zoneIcons spans two lines, so it is split at runs of whitespace, which gives ten
 * icon names. A space at its very start or end would add an empty name.
 */
export const irrigation: WaterService = {
  name: 'irrigation',
  icon: 'sprinkler',
  outputIcon: 'valve',
  zoneIcons: `sprinkler grass yard park eco
    potted_plant local_florist forest agriculture water_drop`.split(/\s+/),
  accent: 'good',
  running: 'info',
  run: { presets: [5, 10, 15, 30, 60], longest: 120, usual: 10 },
  alarm: {
    field: 'leakDetected',
    icon: 'water_damage',
    badge: 'irrigation.leak',
    status: 'irrigation.leakDetected',
    banner: 'irrigation.leakBanner',
  },
  // An event can replace the runtime with one that lacks this flag, so undefined has to become
  // false. The mode plays no part: a rain delay alone doesn't block a zone.
  isBlocked: ({ leakDetected }) => !!leakDetected,
  pause: {
    mode: 'RAIN_DELAY',
    until: 'rainDelayUntil',
    icon: 'water_drop',
    tone: 'warn',
    label: 'irrigation.rainDelay',
    status: 'irrigation.modeRainDelay',
    question: 'irrigation.setRainDelay',
    confirm: 'irrigation.setDelay',
    presets: [6, 12, 24, 48, 72],
  },
  sensors: {
    list: 'sensors',
    role: 'sensorRole',
    icon: 'sensors',
    title: 'irrigation.sensors',
    none: 'irrigation.noSensors',
    add: 'irrigation.addSensor',
    roleLabel: 'Sensor Role',
    roles: [
      { value: 'SOIL_MOISTURE', label: 'Soil Moisture', icon: 'humidity_percentage', tone: 'good' },
      {
        value: 'SOIL_TEMPERATURE',
        label: 'Soil Temperature',
        icon: 'device_thermostat',
        tone: 'heat',
      },
      { value: 'SOIL_PH', label: 'Soil pH', icon: 'science', tone: 'violet' },
      { value: 'RAIN_SENSOR', label: 'Rain Sensor', icon: 'rainy', tone: 'info' },
      { value: 'RAIN_GAUGE', label: 'Rain Gauge', icon: 'water_drop', tone: 'info' },
      { value: 'TEMPERATURE', label: 'Temperature', icon: 'thermostat', tone: 'heat' },
      { value: 'HUMIDITY', label: 'Humidity', icon: 'humidity_mid', tone: 'cool' },
      { value: 'WEATHER_STATION', label: 'Weather Station', icon: 'cloud', tone: 'violet' },
    ],
  },
  outputs: {
    list: 'outputs',
    role: 'outputRole',
    icon: 'valve',
    title: 'irrigation.outputs',
    none: 'irrigation.noOutputs',
    add: 'irrigation.addOutput',
    roleLabel: 'Output Role',
    roles: [
      { value: 'VALVE', label: 'Valve', icon: 'valve' },
      { value: 'PUMP', label: 'Pump', icon: 'water_pump' },
    ],
    otherwise: 'VALVE',
  },
}

/**
 * This is the same kind of record as the sensors and outputs above, so roleOf accepts it too.
 * `list` names the array in the zone, and `role` the field of each entry that holds its type.
 */
export const waterSources: ZoneDevices = {
  list: 'waterSources',
  role: 'sourceType',
  icon: 'water_pump',
  title: 'irrigation.waterSources',
  none: 'irrigation.noWaterSources',
  add: 'irrigation.addWaterSource',
  roleLabel: 'Source Type',
  roles: [
    { value: 'WATER_TANK', label: 'Water Tank', icon: 'water_full' },
    { value: 'WATER_METER', label: 'Water Meter', icon: 'speed' },
  ],
  otherwise: 'WATER_METER',
}

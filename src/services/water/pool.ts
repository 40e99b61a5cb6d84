/*
 * Describes the pool as plain data for the pages and forms that it shares with irrigation, and
 * lists the types of its schedules. zoneState combines this record with a zone's runtime to get
 * the status and the flags. Neither the sensors nor the outputs name a fallback role, so roleOf
 * shows an unknown code as its own label, with the icon of the list.
 */
import type { MessageKey } from '@/locales'
import type { WaterService } from './service'

/**
 * zoneState builds translation keys from `name`, such as `pool.active` and `pool.modeAuto`, so a
 * new name needs new keys. Runs are in minutes and pauses in hours: the longest run preset, 240,
 * is four hours and equals maxAmount, while the longest pause preset, 72, is three days. The
 * string of zoneIcons is split at whitespace, including its line break, into ten names.
 */
export const pool: WaterService = {
  name: 'pool',
  icon: 'pool',
  zonesIcon: 'pool',
  outputIcon: 'water_pump',
  zoneIcons: `pool hot_tub waves water water_drop
    spa bathtub child_care fitness_center deck`.split(/\s+/),
  accent: 'cool',
  runningTone: 'cool',
  run: { presets: [30, 60, 90, 120, 240], maxAmount: 240, defaultAmount: 60 },
  alarm: {
    field: 'chemicalAlert',
    icon: 'science',
    badge: 'pool.chemicalAlertLabel',
    status: 'pool.chemicalAlertLabel',
    banner: 'pool.chemicalBanner',
  },
  // This looks at the runtime's mode, not at the one stored in the zone, and zoneState doesn't
  // call it for a zone without a runtime, which therefore counts as not blocked. A chemical alert
  // raises the alarm but doesn't block. The end time isn't considered either: after
  // maintenanceUntil has passed, the zone stays blocked for as long as the runtime's mode is still
  // MAINTENANCE.
  isBlocked: ({ mode }) => mode === 'MAINTENANCE',
  pause: {
    mode: 'MAINTENANCE',
    until: 'maintenanceUntil',
    icon: 'build',
    tone: 'heat',
    label: 'pool.maintenance',
    status: 'pool.modeMaintenance',
    question: 'pool.setMaintenance',
    confirm: 'pool.setMaintenanceBtn',
    presets: [4, 8, 12, 24, 48, 72],
  },
  sensors: {
    list: 'sensors',
    role: 'sensorRole',
    icon: 'sensors',
    title: 'pool.sensors',
    emptyText: 'pool.noSensors',
    addLabel: 'pool.addSensor',
    roleLabel: 'Sensor Role',
    roles: [
      {
        value: 'WATER_TEMPERATURE',
        label: 'Water Temperature',
        icon: 'device_thermostat',
        tone: 'heat',
      },
      { value: 'PH', label: 'pH Sensor', icon: 'science', tone: 'violet' },
      { value: 'ORP', label: 'ORP Sensor', icon: 'biotech', tone: 'violet' },
      { value: 'TURBIDITY', label: 'Turbidity', icon: 'blur_on', tone: 'cool' },
      { value: 'TDS', label: 'TDS Sensor', icon: 'water', tone: 'info' },
      { value: 'WATER_LEVEL', label: 'Water Level', icon: 'water_full', tone: 'cool' },
      { value: 'FLOW_RATE', label: 'Flow Rate', icon: 'speed', tone: 'good' },
      {
        value: 'AMBIENT_TEMPERATURE',
        label: 'Ambient Temperature',
        icon: 'thermostat',
        tone: 'warn',
      },
    ],
  },
  outputs: {
    list: 'outputs',
    role: 'outputRole',
    icon: 'output',
    title: 'pool.outputs',
    emptyText: 'pool.noOutputs',
    addLabel: 'pool.addOutput',
    roleLabel: 'Output Role',
    roles: [
      { value: 'FILTER_PUMP', label: 'Filter Pump', icon: 'water_pump' },
      { value: 'HEAT_PUMP', label: 'Heat Pump', icon: 'heat' },
      { value: 'CHILLER', label: 'Chiller', icon: 'ac_unit' },
      { value: 'CHLORINE_DOSER', label: 'Chlorine Doser', icon: 'science' },
      { value: 'PH_DOSER', label: 'pH Doser', icon: 'colorize' },
      { value: 'FILL_VALVE', label: 'Fill Valve', icon: 'valve' },
      { value: 'DRAIN_VALVE', label: 'Drain Valve', icon: 'water_damage' },
      { value: 'COVER', label: 'Pool Cover', icon: 'roofing' },
      { value: 'LIGHT', label: 'Pool Light', icon: 'light' },
      { value: 'BLOWER', label: 'Air Blower', icon: 'air' },
    ],
  },
}

/** The kinds of schedules for the pool, such as filtration. */
export const scheduleTypes: { value: string; label: string; text: MessageKey; icon: string }[] = [
  {
    value: 'FILTRATION',
    label: 'Filtration',
    text: 'pool.typeFiltration',
    icon: 'filter_alt',
  },
  {
    value: 'CHEMICAL_DOSING',
    label: 'Chemical Dosing',
    text: 'pool.typeChemicalDosing',
    icon: 'science',
  },
  { value: 'HEATING', label: 'Heating', text: 'pool.typeHeating', icon: 'thermostat' },
  { value: 'BACKWASH', label: 'Backwash', text: 'pool.typeBackwash', icon: 'cycle' },
  { value: 'COVER', label: 'Cover', text: 'pool.typeCover', icon: 'roofing' },
  { value: 'LIGHTING', label: 'Lighting', text: 'pool.typeLighting', icon: 'light' },
]

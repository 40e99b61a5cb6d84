/*
 * Maps the ids of automation patterns and binding roles to what the user sees. A pattern is looked
 * up in the local table first and then among the badge types; a role has a single table. If
 * nothing matches, the id itself serves as the name, so both lookups also work for ids that the
 * tables don't contain.
 */
import { automationBadgeTypes } from '../model/automations/automationBadgeTypes'

interface AutomationLook {
  name: string
  icon: string
  color: string
}

/**
 * Has no `name`, so whoever spreads it has to supply one.
 */
const defaultLook = { icon: 'settings', color: 'text-muted' }

/**
 * In a `Map`, a type such as `constructor` finds nothing, whereas an index into the plain object
 * would find an inherited member.
 */
const looks = new Map<string, AutomationLook>(
  Object.entries({
    light_motion_switch: {
      name: 'Light Motion Switch',
      icon: 'motion_sensor_active',
      color: 'text-glow',
    },
    light_brightness_switch: {
      name: 'Light Brightness Switch',
      icon: 'light_mode',
      color: 'text-heat',
    },
    light_external_switch: {
      name: 'Light External Switch',
      icon: 'toggle_on',
      color: 'text-info',
    },
    analog_threshold_alarm: {
      name: 'Analog Threshold Alarm',
      icon: 'warning',
      color: 'text-bad',
    },
    shade_wind_protection: { name: 'Shade Wind Protection', icon: 'air', color: 'text-cool' },
    shade_rain_protection: {
      name: 'Shade Rain Protection',
      icon: 'water_drop',
      color: 'text-cool',
    },
    shade_sun_tracking: { name: 'Shade Sun Tracking', icon: 'wb_sunny', color: 'text-warn' },
    irrigation_controller: { name: 'Irrigation Controller', icon: 'water', color: 'text-good' },
    motion_switch: { name: 'Motion-Activated Switch', ...defaultLook },
    threshold_alarm: { name: 'Threshold Alarm', ...defaultLook },
    brightness_switch: { name: 'Brightness Switch', ...defaultLook },
    external_switch: { name: 'External Switch', ...defaultLook },
  }),
)

/** Returns the icon, colour and name of a pattern without loading the hub's list of patterns. */
export function automationLook(type: string): AutomationLook {
  // This table is indexed directly, so the own-key check keeps inherited members out.
  const badge = Object.hasOwn(automationBadgeTypes, type) ? automationBadgeTypes[type] : undefined
  // A badge contributes only its label; the icon and colour are then the default ones.
  return looks.get(type) ?? { name: badge?.label ?? type, ...defaultLook }
}

const roleLabels = new Map([
  ['trigger', 'Trigger Input'],
  ['output', 'Output Control'],
  ['output_tilt', 'Tilt Control'],
  ['brightness', 'Brightness Sensor'],
  ['presence', 'Presence Sensor'],
  ['condition', 'Condition Input'],
  ['inhibit', 'Inhibit Signal'],
  ['heat_source', 'Thermostat Output'],
  ['temperature', 'Temperature Sensor'],
  ['setpoint_input', 'Setpoint Input'],
  ['zone', 'Irrigation Zone'],
])

export const roleLabel = (role: string) => roleLabels.get(role) ?? role

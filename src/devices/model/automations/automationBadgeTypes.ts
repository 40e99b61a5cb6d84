/**
 * Describes the badge of an automation on a device's tile. The keys are those of the device values
 * that contain the automation's state.
 */
export interface AutomationBadgeType {
  icon: string
  label: string
  /** The badge's colour while the automation is active, and the text colour on it. */
  activeColor: string
  activeInk?: 'black'
  /**
   * The key of the value that is true while the automation is active. Without this key, the badge
   * never shows the automation as active.
   */
  activeKey?: string
  /** The key of the ISO timestamp at which the automation acts next. */
  isoKey?: string
  /** The key of the number of seconds until the automation acts. */
  secondsKey?: string
}

const yellow = { activeColor: '#eab308', activeInk: 'black' } as const
const blue = { activeColor: '#3b82f6' }
const red = { activeColor: '#dc2626' }

export const automationBadgeTypes: Record<string, AutomationBadgeType> = {
  switch_off_timer: {
    icon: 'timer',
    label: 'Switch-Off Timer',
    activeColor: '#059669',
    activeKey: 'timer_active',
    isoKey: 'scheduled_off_at',
  },
  time_switch: {
    icon: 'schedule',
    label: 'Time Switch',
    activeColor: '#0284c7',
    activeKey: 'schedule_active',
    isoKey: 'next_switch_at',
  },
  light_motion_switch: {
    icon: 'motion_sensor_active',
    label: 'Motion Switch',
    activeColor: '#f59e0b',
    activeInk: 'black',
    activeKey: 'timer_active',
    secondsKey: 'time_remaining_seconds',
  },
  light_brightness_switch: {
    icon: 'light_mode',
    label: 'Brightness Switch',
    ...yellow,
  },
  light_external_switch: { icon: 'toggle_on', label: 'External Switch', ...yellow },
  analog_threshold_alarm: {
    icon: 'notifications_active',
    label: 'Threshold Alarm',
    ...red,
  },
  binary_sensor_alarm: {
    icon: 'sensors',
    label: 'Sensor Alarm',
    ...red,
    activeKey: 'alarm',
  },
  shade_wind_protection: {
    icon: 'air',
    label: 'Wind Protection',
    ...blue,
    activeKey: 'protection_active',
  },
  shade_rain_protection: {
    icon: 'water_drop',
    label: 'Rain Protection',
    ...blue,
    activeKey: 'protection_active',
  },
  shade_sun_tracking: {
    icon: 'wb_sunny',
    label: 'Sun Tracking',
    activeColor: '#f97316',
    activeInk: 'black',
    activeKey: 'sun_active',
  },
  irrigation_controller: {
    icon: 'water',
    label: 'Irrigation',
    activeColor: '#14b8a6',
    activeInk: 'black',
    activeKey: 'running',
  },
  lock_webhook_trigger: { icon: 'webhook', label: 'Webhook Trigger', activeColor: '#7c3aed' },
}

const otherType: AutomationBadgeType = {
  icon: 'auto_mode',
  label: 'Automation',
  activeColor: '#4b5563',
}

export const getAutomationBadgeType = (automationType: string): AutomationBadgeType =>
  Object.hasOwn(automationBadgeTypes, automationType)
    ? automationBadgeTypes[automationType]!
    : otherType

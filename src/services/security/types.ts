export type ArmMode = 'ARMED_AWAY' | 'ARMED_STAY' | 'ARMED_NIGHT' | 'DISARMED'
export type ArmedMode = Exclude<ArmMode, 'DISARMED'>

export interface SecurityZone {
  id: string
  zoneName: string
  /** The name of an icon in Material Symbols. */
  icon: string
  alarmZoneDeviceId: string | null
  mode: ArmMode
  /** The mode that the zone will have after the exit delay. Null if no delay is running. */
  pendingMode: ArmMode | null
  alarmActive: boolean
  alarmTriggeredAt: string | null
  exitDelaySeconds: number
  autoArmEnabled: boolean
  autoArmMode: ArmMode
  autoArmSchedule: ArmSchedule[]
  autoArmOnLeave: boolean
  autoDisarmOnArrive: boolean
  sortOrder: number
  enabled: boolean
  sensors: SecuritySensor[]
  armedValues: SecurityArmedValue[]
  outputs: SecurityOutput[]
  panels: SecurityPanel[]
  emergencyContacts: EmergencyContact[]
  runtime: SecurityRuntime | null
}

export interface ArmSchedule {
  cron: string
  mode: ArmMode
}

export interface SecurityRuntime {
  mode: ArmMode
  pendingMode: ArmMode | null
  alarmActive: boolean
  alarmTriggeredAt: string | null
}

/** The fields that the zone editor can change. */
export type ZoneForm = Pick<
  SecurityZone,
  | 'zoneName'
  | 'icon'
  | 'autoArmEnabled'
  | 'autoArmMode'
  | 'autoArmSchedule'
  | 'autoArmOnLeave'
  | 'autoDisarmOnArrive'
> & {
  /** Null if the user has emptied the field. */
  exitDelaySeconds: number | null
}

/** The device's names, as the hub sends them with each sensor, output or panel. */
export interface MemberDevice {
  deviceName?: string
  room?: { roomName: string } | null
}

/**
 * The sensor's settings for each mode. If a mode is missing, the sensor is armed in it, without an
 * entry delay.
 */
export type SensorModeConfig = Partial<Record<ArmMode, { armed: boolean; delay?: number }>>

export interface SecuritySensor {
  id: string
  deviceId: string
  device?: MemberDevice | null
  enabled: boolean
  bypass: boolean
  modeConfig?: SensorModeConfig | null
}

export interface SecurityOutput {
  id: string
  deviceId: string
  device?: MemberDevice | null
  autoShutoffSeconds?: number | null
}

export interface SecurityPanel {
  id: string
  deviceId: string
  device?: MemberDevice | null
  enabled: boolean
}

export type EmergencyContactType = 'SMS' | 'CALL' | 'EMAIL' | 'WEBHOOK' | 'PUSH'

export interface EmergencyContact {
  id: string
  zoneId: string
  contactType: EmergencyContactType
  contactName: string
  /** The phone number, or the e-mail address for the type `EMAIL`. */
  phoneNumber: string | null
  /** The address that a webhook contact calls. */
  apiEndpoint: string | null
  autoCall: boolean
  callDelaySeconds: number
  enabled: boolean
}

/** A device's value that the hub watches or sets while the zone is armed. */
export interface SecurityArmedValue {
  id: string
  zoneId: string
  [field: string]: unknown
}

export type SecurityEventType =
  | 'ARMED'
  | 'DISARMED'
  | 'ALARM_TRIGGERED'
  | 'ALARM_CLEARED'
  | 'SENSOR_BYPASS'
  | 'SENSOR_TAMPER'
  | 'PANIC'
  | 'DURESS_DISARM'
  | 'AUTO_ARM'
  | 'AUTO_DISARM'

export interface SecurityLogEntry {
  id: string
  /** A `SecurityEventType`, or a type that only newer hubs know. */
  eventType: string
  triggeredByUser?: { fullName?: string | null; username?: string } | null
  sensor?: { device?: MemberDevice | null } | null
  createdAt: string
}

import type { ValueTrait } from '@/devices/values/valueSelection'

/** An automation that the hub keeps and runs: what starts it, what must hold, what it does. */
export interface Routine {
  id: string
  routineName: string
  description: string
  enabled: boolean
  triggers: RoutineTrigger[]
  conditions: RoutineCondition[]
  actions: RoutineAction[]
}

export interface RoutineTrigger {
  /** Missing until the hub has stored it. */
  id?: string
  triggerType: string
  enabled: boolean
  config: TriggerConfig
  /** The secret end of a webhook's address. */
  hookId?: string
}

export interface RoutineCondition {
  conditionType: string
  config: ConditionConfig
}

export interface RoutineAction {
  actionType: string
  config: ActionConfig
  delayMs: number
}

/**
 * A value of a device, and what it is compared with or set to. Fields with an underscore are copies
 * that the hub returns as they are: names and inputs can be shown without asking it.
 */
export interface DeviceValueConfig {
  valueId?: string
  value?: string | number | boolean | null
  _trait?: ValueTrait
  _deviceName?: string
  _propertyName?: string
}

export interface TriggerConfig extends DeviceValueConfig {
  cronExpression?: string
  /** Every second, third … match of the schedule; 1 when missing. */
  everyNth?: number
  /** Negative before sunrise or sunset. */
  offsetMinutes?: number
  condition?: string
  userId?: string
  _userName?: string
}

export interface ConditionConfig extends DeviceValueConfig {
  operator?: string
  /** Like "07:30". */
  startTime?: string
  endTime?: string
  position?: string
}

export interface ActionConfig extends DeviceValueConfig {
  sceneId?: string | number
  _sceneName?: string
  title?: string
  message?: string
  userId?: string
  url?: string
  method?: string
  /** JSON, as typed. */
  headers?: string
  body?: string
}

/** A kind of trigger, condition or action, as the hub offers it. */
export interface AutomationTypeInfo {
  type: string
  label: string
  description: string
}

export interface PersonSelection {
  id: string
  username: string
  fullName?: string
  role?: string
}

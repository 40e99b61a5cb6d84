import type { ValueTrait } from '@/devices/values/valueSelection'

/**
 * An automation that the hub stores and runs: when one of the triggers fires and all conditions
 * hold, the actions run.
 */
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
  /** Missing until the hub has stored the trigger. */
  id?: string
  triggerType: string
  enabled: boolean
  config: TriggerConfig
  /** The last, secret part of a webhook's address. */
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
 * A device's value, and what it is compared with or set to. The fields with an underscore are only
 * for display. The hub stores them unchanged, so the names needn't be requested again.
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
  /** The routine runs only at every nth time of the schedule. Default: 1. */
  everyNth?: number
  /** Minutes after sunrise or sunset; negative for before. */
  offsetMinutes?: number
  condition?: string
  userId?: string
  _userName?: string
}

export interface ConditionConfig extends DeviceValueConfig {
  operator?: string
  /** Local time of day, such as "07:30". */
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
  /** JSON, as the user typed it. */
  headers?: string
  body?: string
}

/** A type of trigger, condition or action that the hub supports. */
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

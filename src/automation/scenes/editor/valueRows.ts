import type { Device } from '@/devices/model/types'
import { propertyName, traitOf, type ValueTrait } from '@/devices/values/valueSelection'
import { targetsOf } from '../sceneActions'
import type { SceneAction } from '../types'

/** A value that the scene can set. */
export interface ValueRow {
  valueId: string
  deviceId: string
  deviceName: string
  valueName: string
  trait: ValueTrait
  included: boolean
  targetValue: unknown
  /** The value as it was when the table was made. */
  currentValue: unknown
}

const unset = { Boolean: false, Number: 0, Color: '', String: '', Enum: '' }

/** Everything in a room that can be set; what the scene doesn't set begins with what it is now. */
export function rowsOf(
  devices: readonly Device[],
  roomId: string,
  actions: readonly SceneAction[],
): ValueRow[] {
  const targets = new Map(
    targetsOf(actions).map(({ valueId, targetValue }) => [valueId, targetValue]),
  )
  return devices
    .filter((device) => device.roomId === roomId)
    .flatMap((device) =>
      (device.deviceValues ?? [])
        .filter(({ modeSettable }) => modeSettable !== false)
        .map((value) => {
          // Hubs write the keys of colours in either case.
          const trait = traitOf({ ...value, valueKey: value.valueKey.toLowerCase() })
          const included = targets.has(value.id)
          return {
            valueId: value.id,
            deviceId: device.id,
            deviceName: device.shortName || device.deviceName,
            valueName: propertyName(value),
            trait,
            included,
            targetValue: included
              ? targets.get(value.id)
              : (value.currentValue ?? unset[trait.trait_type]),
            currentValue: value.currentValue,
          }
        }),
    )
}

export const actionsOf = (rows: readonly ValueRow[]): SceneAction[] =>
  rows
    .filter(({ included }) => included)
    .map(({ valueId, targetValue }, sortOrder) => ({
      actionType: 'set_device_value',
      config: { valueId, targetValue },
      delayMs: 0,
      sortOrder,
    }))

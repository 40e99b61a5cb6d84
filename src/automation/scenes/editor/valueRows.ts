import type { Device } from '@/devices/model/types'
import { propertyName, traitOf, type ValueTrait } from '@/devices/values/valueSelection'
import { targetsOf, valueIdOf } from '../sceneActions'
import type { SceneAction } from '../types'

/** A row of the table: a value that the scene can set. */
export interface ValueRow {
  valueId: string
  deviceId: string
  deviceName: string
  valueName: string
  trait: ValueTrait
  included: boolean
  targetValue: unknown
  /** The device's value when the table was made. */
  currentValue: unknown
}

const emptyValues = { Boolean: false, Number: 0, Color: '', String: '', Enum: '' }

/**
 * Returns a row for every settable value in the room. Values that the scene doesn't set yet start
 * with the device's current value.
 */
export function createValueRows(
  devices: readonly Device[],
  roomId: string,
  actions: readonly SceneAction[],
): ValueRow[] {
  const targetValues = new Map(
    targetsOf(actions).map(({ valueId, targetValue }) => [valueId, targetValue]),
  )
  return devices
    .filter((device) => device.roomId === roomId)
    .flatMap((device) =>
      (device.deviceValues ?? [])
        .filter(({ modeSettable }) => modeSettable !== false)
        .map((value) => {
          const { valueKey = '' } = value
          // `traitOf` recognises colours by "color" in the key. Some hubs write "Color", so pass
          // the key in lower case.
          const trait = traitOf({ ...value, valueKey: valueKey.toLowerCase() })
          const included = targetValues.has(value.id)
          return {
            valueId: value.id,
            deviceId: device.id,
            deviceName: device.shortName || device.deviceName,
            valueName: propertyName({ ...value, valueKey }),
            trait,
            included,
            targetValue: included
              ? targetValues.get(value.id)
              : (value.currentValue ?? emptyValues[trait.trait_type]),
            currentValue: value.currentValue,
          }
        }),
    )
}

/**
 * Returns the actions that the table doesn't list: those for other rooms, those for values that
 * can't be set now, and those of other types.
 */
export function actionsWithoutRow(rows: readonly ValueRow[], actions: readonly SceneAction[]) {
  const listedValueIds = new Set(rows.map(({ valueId }) => valueId))
  return actions.filter((action) => !listedValueIds.has(valueIdOf(action)))
}

/**
 * Returns the scene's actions as the user has edited them in the table. Existing actions keep their
 * order and delay; new ones are added at the end. If several actions set the same value, such as a
 * lamp that blinks, the table's value goes to the last of them.
 */
export function actionsFromRows(
  rows: readonly ValueRow[],
  actions: readonly SceneAction[],
): SceneAction[] {
  const rowsByValueId = new Map(rows.map((row) => [row.valueId, row]))
  const lastActions = new Map(actions.map((action) => [valueIdOf(action), action]))
  const existingActions = actions.flatMap((action) => {
    const row = rowsByValueId.get(valueIdOf(action))
    if (!row) return [action]
    if (!row.included) return []
    if (lastActions.get(row.valueId) !== action) return [action]
    return [{ ...action, config: { ...action.config, targetValue: row.targetValue } }]
  })
  const addedActions = rows
    .filter(({ included, valueId }) => included && !lastActions.has(valueId))
    .map(({ valueId, targetValue }) => ({
      actionType: 'set_device_value',
      config: { valueId, targetValue },
      delayMs: 0,
    }))
  return [...existingActions, ...addedActions].map((action, sortOrder) => ({
    ...action,
    sortOrder,
  }))
}

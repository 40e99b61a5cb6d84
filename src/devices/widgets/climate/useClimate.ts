/*
 * Turns the live values of a climate device into its range, target, output, colour and mode, and
 * provides the model for changing the target. `useClimateTarget` takes the result of `useClimate`:
 * an edit is sent to the device, while `assumeTarget` puts the new value in the shared store.
 */
import { computed } from 'vue'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { useSetpoint } from '@/devices/model/useSetpoint'
import { labelOf, useChoices } from '../choices'
import { clamp, toTwoDecimals, toNumberOrNull, positionInRange } from '../numbers'
import { heatingOutput, rangeColor, roomTemperature } from '../temperature'
import { useWidget } from '../useWidget'
import type { WidgetProps } from '../widget'
import type { Range } from './dial'

const defaultRange: Range = { min: 7, max: 35, step: 0.5 }
const targetKeys = ['effective_target', 'target_temperature', 'setpoint']

/**
 * The position in the list is the value: Auto is 0, Comfort is 1 and Protection is 4.
 */
const operationModes = ['Auto', 'Comfort', 'Standby', 'Economy', 'Protection'].map(
  (label, value) => ({ value, label }),
)

/** The state of a heating system, a cooling system or an air conditioner. */
export function useClimate(props: WidgetProps) {
  const widget = useWidget(props)
  const { liveValues, has, read } = widget

  const range = computed<Range>(() => {
    const values = props.device.deviceValues ?? []
    // `target_temperature` is preferred for the limits, even if the target itself is read from
    // `effective_target`.
    const value =
      values.find(({ valueKey }) => valueKey === 'target_temperature') ??
      values.find(({ valueKey }) => targetKeys.includes(valueKey))
    const min = toNumberOrNull(value?.min_value ?? value?.min) ?? defaultRange.min
    const max = toNumberOrNull(value?.max_value ?? value?.max) ?? defaultRange.max
    // The step is never 0 or negative: a missing step or 0 becomes 0.5, and −1 becomes 1.
    const step = Math.abs(toNumberOrNull(value?.step) ?? 0) || defaultRange.step
    // If the limits are equal or reversed, the whole default range applies, including its step.
    return max > min ? { min, max, step } : defaultRange
  })
  // Without a target, the position is that of the minimum.
  const positionOfTarget = (target: number | null) =>
    positionInRange(target ?? range.value.min, range.value.min, range.value.max)

  const current = computed(() => roomTemperature(liveValues, props.device))
  const target = computed(() => toTwoDecimals(read(...targetKeys)))
  /**
   * Shows the new target in all widgets of this device before the device has reported it, so that
   * the next press of "+" or "−" starts from the new target.
   */
  function assumeTarget(value: number | null) {
    const deviceId = props.device.id
    const valueKey = targetKeys.find((key) => has(key))
    // A device that has none of the target keys gets no assumed value.
    if (valueKey) useEntitiesStore().assumeValue({ deviceId, valueKey, value })
  }
  const output = computed(() =>
    heatingOutput(read('heating_output', 'valve', 'valve_output', 'heating')),
  )
  const rangePosition = computed(() => positionOfTarget(target.value))
  const color = computed(() => rangeColor(rangePosition.value))

  // Any output above 0 means active. Otherwise the first status key that exists decides, and
  // without one, having a target is enough.
  const active = computed(() => {
    if ((output.value ?? 0) > 0) return true
    const key = ['on_off', 'is_active', 'active_state'].find((name) => has(name))
    return key ? Boolean(liveValues.get(key)) : target.value !== null
  })

  const modes = useChoices(() => props.device, 'operation_mode', operationModes)
  // The mode is checked once, during setup. Other modes don't request the options and use those of
  // the record or the defaults.
  if (['button', 'control'].includes(props.mode ?? '')) void modes.load()
  const mode = computed(() => toNumberOrNull(liveValues.get('operation_mode')))
  const modeLabel = computed(() => labelOf(modes.choices.value, mode.value))

  return {
    ...widget,
    range,
    positionOfTarget,
    current,
    target,
    assumeTarget,
    output,
    rangePosition,
    color,
    active,
    modes: modes.choices,
    mode,
    modeLabel,
  }
}

export type Climate = ReturnType<typeof useClimate>

const DEFAULT_TARGET = 21

/**
 * The model for setting the target temperature. While the user drags, a value is sent only when it
 * has stopped changing. A press of "+" or "−" is sent at once.
 */
export function useClimateTarget({ target, assumeTarget, range, has, send }: Climate) {
  // `step` changes this delay for the duration of one assignment, so `useSetpoint` gets a function
  // instead of a fixed number.
  let debounceMs = 200
  const editedTarget = useSetpoint<number | null>({
    reading: () => target.value,
    send: (value) =>
      send(has('effective_target') ? 'effective_target' : 'targetTemperature', value),
    debounceMs: () => debounceMs,
    assume: assumeTarget,
  })

  function step(by: 1 | -1) {
    const { min, max, step } = range.value
    // Without a target, the first "+" with a step of 0.5 gives 21.5.
    const next = (editedTarget.value ?? DEFAULT_TARGET) + by * step
    // The delay has to be 0 before the assignment and is restored after it, so that dragging is
    // still debounced.
    debounceMs = 0
    // Rounding to one decimal removes floating-point remainders. The result stays within the
    // range: 34.8 plus 0.5 becomes 35 if that is the maximum.
    editedTarget.value = clamp(Math.round(next * 10) / 10, min, max)
    debounceMs = 200
  }

  return { editedTarget, step }
}

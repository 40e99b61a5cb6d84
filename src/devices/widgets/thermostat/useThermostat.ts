import { computed } from 'vue'
import { useSetpoint } from '@/devices/model/useSetpoint'
import { clamp, toTwoDecimals } from '../numbers'
import { heatingOutput, ROOM_RANGE, roomColor, roomTemperature } from '../temperature'
import { useWidget } from '../useWidget'
import type { WidgetProps } from '../widget'

const DEFAULT_TARGET = 21

/**
 * The state of a simple thermostat, whose range is fixed. Heating systems with modes or a range of
 * their own use `useClimate`.
 */
export function useThermostat(props: WidgetProps) {
  const widget = useWidget(props)
  const { liveValues, read } = widget

  const current = computed(() => roomTemperature(liveValues, props.device))
  const target = computed(
    () => toTwoDecimals(read('target_temperature', 'setpoint')) ?? DEFAULT_TARGET,
  )
  const output = computed(() => heatingOutput(read('valve', 'valve_output', 'heating')))
  const heating = computed(() => (output.value ?? 0) > 0)
  const color = computed(() => roomColor(target.value))

  return { ...widget, current, target, output, heating, color }
}

export type Thermostat = ReturnType<typeof useThermostat>

/**
 * The model for the target temperature, and a function that changes it by one step. While the user
 * drags, a value is sent only when it has stopped changing. A step is sent at once. The new target
 * is shown when the thermostat has reported it.
 */
export function useRoomTarget({ target, busy, send }: Thermostat) {
  let debounceMs = 300
  const setpoint = useSetpoint({
    reading: () => target.value,
    send: (value: number) => send('targetTemperature', value),
    debounceMs: () => debounceMs,
  })
  const editedTarget = computed({
    get: () => target.value,
    set: (value) => (setpoint.value = value),
  })

  function step(by: 1 | -1) {
    if (busy.value) return
    debounceMs = 0
    editedTarget.value = clamp(target.value + by * ROOM_RANGE.step, ROOM_RANGE.min, ROOM_RANGE.max)
    debounceMs = 300
  }

  return { editedTarget, step }
}

import { computed } from 'vue'
import { useSetpoint } from '@/devices/model/useSetpoint'
import { clamp, hundredthsOf } from '../numbers'
import { ROOM, roomColor, roomTemperature } from '../temperature'
import { useWidget } from '../useWidget'
import type { WidgetProps } from '../widget'

const USUAL_TARGET = 21

/** What a room thermostat reports. */
export function useThermostat(props: WidgetProps) {
  const widget = useWidget(props)
  const { live, read } = widget

  const current = computed(() => roomTemperature(live, props.device))
  const target = computed(
    () => hundredthsOf(read('target_temperature', 'setpoint')) ?? USUAL_TARGET,
  )
  const output = computed(() => hundredthsOf(read('valve', 'valve_output', 'heating')))
  const heating = computed(() => (output.value ?? 0) > 0)
  const color = computed(() => roomColor(target.value))

  return { ...widget, current, target, output, heating, color }
}

export type Thermostat = ReturnType<typeof useThermostat>

/** The target under a person's hand. A drag is sent once it rests, a press of a button at once. */
export function useRoomTarget({ target, send }: Thermostat) {
  let rest = 300
  const wished = useSetpoint({
    reading: () => target.value,
    send: (value: number) => send('targetTemperature', value),
    rest: () => rest,
  })

  function step(by: 1 | -1) {
    rest = 0
    wished.value = clamp(wished.value + by * ROOM.step, ROOM.min, ROOM.max)
    rest = 300
  }

  return { wished, step }
}

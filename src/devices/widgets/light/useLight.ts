/*
 * Derives a light's state and abilities from its device values for the widget to show. The
 * readings are computed, so they follow new values. `toggle` sends the opposite of the current
 * state and leaves `on` to follow the readings.
 */
import { computed, ref } from 'vue'
import { toNumberOrNull } from '../numbers'
import { useWidget } from '../useWidget'
import { isOn, powerKeys, type WidgetProps } from '../widget'
import { isColored, lampColor } from './lampColor'

const brightnessKeys = ['brightness', 'dimming', 'level']

export function useLight(props: WidgetProps) {
  const widget = useWidget(props)
  const { liveValues, has, read, send } = widget

  const on = computed(() => isOn(read(...powerKeys)))

  const brightness = computed(() => {
    // A live `brightness` wins. Otherwise the first match in the device's own order counts, not in
    // the order of `brightnessKeys`. Without a key or a finite number, the brightness is null.
    const key = liveValues.has('brightness')
      ? 'brightness'
      : props.device.deviceValues?.find(({ valueKey }) => brightnessKeys.includes(valueKey))
          ?.valueKey
    return key === undefined ? null : toNumberOrNull(liveValues.get(key))
  })

  const color = computed(() => lampColor(read('color', 'rgb')) ?? '#FFAA00')
  const kelvin = computed(
    () => Number(read('color_temp', 'color_temperature', 'temperature')) || 4000,
  )

  const canDim = computed(() => has(...brightnessKeys))
  const canSetColorTemperature = computed(() => has('color_temp', 'color_temperature'))
  const canSetColor = computed(() => has('color', 'rgb'))
  const canDimInSteps = computed(() => has('dim_step'))

  /** The light's own colour, in which its widget is shown. Undefined while it is off or white. */
  const tint = computed(() =>
    on.value && canSetColor.value && isColored(color.value) ? color.value : undefined,
  )

  const switchOffCount = ref(0)
  function toggle() {
    // Only switching off is counted, so switching on doesn't drop a brightness that is still
    // waiting to be sent.
    if (on.value) switchOffCount.value++
    void send('onOff', !on.value)
  }

  return {
    ...widget,
    on,
    brightness,
    color,
    kelvin,
    canDim,
    canSetColorTemperature,
    canSetColor,
    canDimInSteps,
    tint,
    switchOffCount,
    toggle,
  }
}

export type Light = ReturnType<typeof useLight>

import { computed } from 'vue'
import type { DeviceValue } from '@/devices/model/types'
import { labelOf, useChoices, type Choice } from '../choices'
import { useWidget } from '../useWidget'
import { isOn, powerKeys, type WidgetProps } from '../widget'

/**
 * The state of a fan. Depending on the device, the speed is set in steps or in percent, or the fan
 * can only be switched on and off.
 */
export function useFan(props: WidgetProps) {
  const widget = useWidget(props)
  const { liveValues, has, read, send } = widget

  const model = computed(() => {
    if (has('fan_speed')) return 'steps'
    return has('fan_speed_percentage') ? 'percentage' : 'switch'
  })
  const speed = computed(() => Number(liveValues.get('fan_speed') ?? 0))
  const percentage = computed(() => {
    const value = liveValues.get('fan_speed_percentage')
    return typeof value === 'number' ? Math.round(value) : 0
  })
  const on = computed(() =>
    model.value === 'steps' ? speed.value > 0 : isOn(read('switch', ...powerKeys)),
  )

  const { choices, load } = useChoices(
    () => props.device,
    'fan_speed',
    defaultSpeeds(props.device.deviceValues),
  )
  void load()

  const speedLabel = computed(() => labelOf(choices.value, speed.value) || 'Off')
  const status = computed(() => {
    if (!on.value) return 'Off'
    if (model.value === 'steps') return speedLabel.value
    return model.value === 'percentage' && percentage.value > 0 ? `${percentage.value}%` : 'On'
  })

  const turnDuration = computed(() => {
    if (!on.value) return null
    if (model.value === 'steps') {
      const maxSpeed = choices.value.length > 1 ? choices.value.at(-1)!.value : 3
      return turnDurationAt(speed.value / maxSpeed)
    }
    return model.value === 'percentage' && percentage.value > 0
      ? turnDurationAt(percentage.value / 100)
      : '1.50s'
  })

  function toggle() {
    void (model.value === 'steps' ? send('fan_speed', on.value ? 0 : 1) : send('switch', !on.value))
  }

  return {
    ...widget,
    model,
    speed,
    percentage,
    on,
    choices,
    speedLabel,
    status,
    turnDuration,
    toggle,
  }
}

export type Fan = ReturnType<typeof useFan>

/**
 * Returns the steps for which the device has values, such as `speed_2`, or three steps if it has
 * none.
 */
function defaultSpeeds(values: DeviceValue[] = []): Choice[] {
  const speeds = values
    .map(({ valueKey }) => /^speed_(\d+)$/.exec(valueKey)?.[1])
    .filter((number) => number !== undefined)
    .map(Number)
    .sort((a, b) => a - b)
  return [
    { value: 0, label: 'Off' },
    ...(speeds.length ? speeds : [1, 2, 3]).map((value) => ({ value, label: `Speed ${value}` })),
  ]
}

/**
 * Returns the CSS duration of one turn of the icon. `share` is the part of the full speed, from 0
 * to 1.
 */
const turnDurationAt = (share: number) => `${(3 - Math.min(share, 1) * 2.5).toFixed(2)}s`

import { computed, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiJson } from '@/core/transport'
import type { DeviceValue, EnumOption } from '@/devices/model/types'
import { useWidget } from '../useWidget'
import { isOn, type WidgetProps } from '../widget'
import { speedOptions, spinPeriod, type SpeedOption } from './speeds'

/** What a fan reports. Its speed comes in steps, as a percentage, or it is only on or off. */
export function useFan(props: WidgetProps) {
  const widget = useWidget(props)
  const { live, has, read, send } = widget

  const model = computed(() => {
    if (has('fan_speed')) return 'steps'
    return has('fan_speed_percentage') ? 'percentage' : 'switch'
  })
  const speed = computed(() => Number(live.get('fan_speed') ?? 0))
  const percentage = computed(() => {
    const value = live.get('fan_speed_percentage')
    return typeof value === 'number' ? Math.round(value) : 0
  })
  const on = computed(() =>
    model.value === 'steps' ? speed.value > 0 : isOn(read('switch', 'power', 'on_off', 'state')),
  )

  const hubOptions = ref<SpeedOption[]>([])
  const options = computed(() => speedOptions(hubOptions.value, props.device.deviceValues))
  void loadOptions(props.device.deviceValues).then((list) => (hubOptions.value = list))

  const speedLabel = computed(
    () => options.value.find(({ value }) => value === speed.value)?.label ?? 'Off',
  )
  const status = computed(() => {
    if (!on.value) return 'Off'
    if (model.value === 'steps') return speedLabel.value
    return model.value === 'percentage' && percentage.value > 0 ? `${percentage.value}%` : 'On'
  })

  const period = computed(() => {
    if (!on.value) return null
    if (model.value === 'steps') {
      const top = options.value.length > 1 ? options.value.at(-1)!.value : 3
      return spinPeriod(speed.value / top)
    }
    return model.value === 'percentage' && percentage.value > 0
      ? spinPeriod(percentage.value / 100)
      : '1.50s'
  })

  function toggle() {
    void (model.value === 'steps' ? send('fan_speed', on.value ? 0 : 1) : send('switch', !on.value))
  }

  return { ...widget, model, speed, percentage, on, options, speedLabel, status, period, toggle }
}

export type Fan = ReturnType<typeof useFan>

async function loadOptions(values: DeviceValue[] = []): Promise<SpeedOption[]> {
  const id = values.find(({ valueKey }) => valueKey === 'fan_speed')?.id
  if (!id) return []
  try {
    const answer = await apiJson<{ enum_options?: EnumOption[] } | null>(
      apiPath`/devices/values/${id}/options`,
    )
    const options = answer?.enum_options
    if (!Array.isArray(options)) return []
    return options.map(({ value, label }) => ({ value: Number(value), label: String(label) }))
  } catch {
    return []
  }
}

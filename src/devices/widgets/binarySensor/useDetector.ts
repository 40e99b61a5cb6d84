import { computed } from 'vue'
import { useWidget } from '../useWidget'
import { isOn, type WidgetProps } from '../widget'
import { detectorKind } from './kinds'

const isTrue = (value: unknown) => value === true || value === 1 || value === 'true'

/** What a detector reports, and the alarm that may watch it. */
export function useDetector(props: WidgetProps) {
  const widget = useWidget(props)
  const { live, has, keyOf } = widget

  const kind = computed(() => detectorKind(props.device.deviceName))
  const icon = computed(() => props.device.icon || kind.value.icon)

  const active = computed(() => {
    const key = keyOf('state', 'power', 'on_off', 'occupancy')
    return key !== undefined && isOn(live.get(key))
  })

  /** The alarm's values stand under its own name, in some homes under their bare one. */
  const alarmKey = (name: string) => {
    const full = `binary_sensor_alarm__${name}`
    return has(full) || !has(name) ? full : name
  }
  const watched = computed(() => has(alarmKey('armed')))
  const armed = computed(() => isTrue(live.get(alarmKey('armed'))))
  const alarm = computed(() => isTrue(live.get(alarmKey('alarm'))))

  return { ...widget, kind, icon, active, alarmKey, watched, armed, alarm }
}

export type Detector = ReturnType<typeof useDetector>

import { computed } from 'vue'
import { useWidget } from '../useWidget'
import { isOn, type WidgetProps } from '../widget'
import { detectorKind } from './kinds'

const isTrue = (value: unknown) => value === true || value === 1 || value === 'true'

/** A detector whose battery is flat reports nothing, or that. */
const isUnknown = (value: unknown) =>
  value === null || value === undefined || ['', 'unavailable', 'unknown'].includes(value as string)

/** What a detector reports, and the alarm that may watch it. */
export function useDetector(props: WidgetProps) {
  const widget = useWidget(props)
  const { live, has, keyOf } = widget

  const kind = computed(() => detectorKind(props.device.deviceName))
  const icon = computed(() => props.device.icon || kind.value.icon)

  const state = computed(() => {
    const key = keyOf('state', 'power', 'on_off', 'occupancy')
    return key === undefined ? undefined : live.get(key)
  })
  const active = computed(() => isOn(state.value))
  /** "Dry" and "Closed" are only for what is known to be so. */
  const stateText = computed(() => {
    if (active.value) return kind.value.on
    return isUnknown(state.value) ? '—' : kind.value.off
  })

  /** The alarm's values stand under its own name, in some homes under their bare one. */
  const alarmKey = (name: string) => {
    const full = `binary_sensor_alarm__${name}`
    return has(full) || !has(name) ? full : name
  }
  const watched = computed(() => has(alarmKey('armed')))
  const armed = computed(() => isTrue(live.get(alarmKey('armed'))))
  const alarm = computed(() => isTrue(live.get(alarmKey('alarm'))))

  return { ...widget, kind, icon, active, stateText, alarmKey, watched, armed, alarm }
}

export type Detector = ReturnType<typeof useDetector>

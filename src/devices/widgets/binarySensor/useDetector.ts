import { computed } from 'vue'
import { useWidget } from '../useWidget'
import { isOn, type WidgetProps } from '../widget'
import { detectorKind } from './detectorKinds'

const isTrue = (value: unknown) => value === true || value === 1 || value === 'true'

/** A detector with an empty battery reports no value, or one of these texts. */
const isUnknown = (value: unknown) =>
  value === null || value === undefined || ['', 'unavailable', 'unknown'].includes(value as string)

/** The state of a detector, and of the alarm that may watch it. */
export function useDetector(props: WidgetProps) {
  const widget = useWidget(props)
  const { liveValues, has, keyOf } = widget

  const kind = computed(() => detectorKind(props.device.deviceName))
  const icon = computed(() => props.device.icon || kind.value.icon)

  const state = computed(() => {
    const key = keyOf('state', 'power', 'on_off', 'occupancy')
    return key === undefined ? undefined : liveValues.get(key)
  })
  const active = computed(() => isOn(state.value))
  /** Don't show a text such as "Dry" or "Closed" if the state is unknown. */
  const stateText = computed(() => {
    if (active.value) return kind.value.onText
    return isUnknown(state.value) ? '—' : kind.value.offText
  })

  /**
   * Returns the key of one of the alarm's values. It usually begins with `binary_sensor_alarm__`,
   * but not in all homes.
   */
  const alarmKey = (name: string) => {
    const prefixedKey = `binary_sensor_alarm__${name}`
    return has(prefixedKey) || !has(name) ? prefixedKey : name
  }
  const hasAlarm = computed(() => has(alarmKey('armed')))
  const armed = computed(() => isTrue(liveValues.get(alarmKey('armed'))))
  const isAlarmTriggered = computed(() => isTrue(liveValues.get(alarmKey('alarm'))))

  return { ...widget, kind, icon, active, stateText, alarmKey, hasAlarm, armed, isAlarmTriggered }
}

export type Detector = ReturnType<typeof useDetector>

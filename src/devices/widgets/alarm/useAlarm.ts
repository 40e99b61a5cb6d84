import { computed } from 'vue'
import { useWidget } from '../useWidget'
import type { WidgetProps } from '../widget'

const labels: Record<string, string> = {
  disarmed: 'Disarmed',
  armed_home: 'Armed Home',
  armed_away: 'Armed Away',
  armed_night: 'Armed Night',
  armed_vacation: 'Armed Vacation',
  armed_custom_bypass: 'Armed Custom',
  pending: 'Pending',
  arming: 'Arming',
  triggered: 'Triggered!',
}

/**
 * The state of an alarm panel for the whole home. The alarm of a single sensor is in `useDetector`.
 */
export function useAlarm(props: WidgetProps) {
  const widget = useWidget(props)
  const { liveValues, keyOf } = widget

  // Some panels report their state only as `alarm_state` or `arm_state`.
  const state = computed(() =>
    String(liveValues.get(keyOf('state', 'alarm_state', 'arm_state') ?? 'state') ?? 'disarmed'),
  )
  const label = computed(() =>
    Object.hasOwn(labels, state.value) ? labels[state.value]! : state.value,
  )
  const armed = computed(() => state.value.startsWith('armed'))
  const triggered = computed(() => state.value === 'triggered')
  const icon = computed(() => (triggered.value ? 'crisis_alert' : 'security'))

  return { ...widget, state, label, armed, triggered, icon }
}

export type Alarm = ReturnType<typeof useAlarm>

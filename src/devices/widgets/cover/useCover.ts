import { computed, ref } from 'vue'
import { useWidget } from '../useWidget'
import type { WidgetProps } from '../widget'

const STOP_PULSE_MS = 100

/** The state and commands of a cover. Position 0 is fully open, 100 fully closed. */
export function useCover(props: WidgetProps) {
  const widget = useWidget(props)
  const { read, send } = widget

  const position = computed(() => {
    const value = read('position_status', 'position', 'level')
    return value === undefined ? null : Math.round(Number(value)) || 0
  })
  const active = computed(() => (position.value ?? 0) > 0)

  const tilt = computed(() => {
    const { deviceType, deviceValues } = props.device
    const { controlType } = props.device as { controlType?: string }
    if (!/shade_tilt/i.test(controlType ?? deviceType ?? '')) return null
    const value = deviceValues?.find(({ valueKey }) => valueKey === 'tilt')
    return value ? Math.round(Number(value.currentValue)) || 0 : null
  })

  const stopCount = ref(0)
  /**
   * Sends true and shortly afterwards false, like a button that is pressed and released. False is
   * sent even if the view has been closed meanwhile.
   */
  async function stop() {
    stopCount.value++
    await send('stop', true)
    setTimeout(() => void send('stop', false), STOP_PULSE_MS)
  }

  /**
   * Buttons with `disabledWhileBusy` are disabled during a request. "Stop" isn't, because it is
   * needed most while the last command is still running.
   */
  const commands = [
    {
      label: 'Open',
      icon: 'expand_less',
      run: () => send('upDown', false),
      disabledWhileBusy: true,
    },
    { label: 'Stop', icon: 'stop', run: stop, disabledWhileBusy: false },
    {
      label: 'Close',
      icon: 'expand_more',
      run: () => send('upDown', true),
      disabledWhileBusy: true,
    },
  ]

  return { ...widget, position, active, tilt, commands, stopCount }
}

export type Cover = ReturnType<typeof useCover>

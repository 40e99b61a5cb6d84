import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { useAlarmsStore } from '@/automation/timekeeping/useAlarmsStore'
import { useIntercomStore } from '@/calls/doorphone/useIntercomStore'
import { isTalking } from '@/calls/floor'
import { onHubEvent } from '@/core/hubEvents'
import { ofThisTab, readStored, writeStored } from '@/core/storage'
import { isRinging } from '@/media/audio/callTones'
import { isPageCovered } from '@/ui/useInSight'
import { useThisPanelStore } from '../useThisPanelStore'

const ASLEEP_KEY = 'yavo_panel_asleep'

/** Nobody looks at a wall all day: after a while without a touch the panel goes to sleep. */
export function useScreensaver() {
  const self = useThisPanelStore()
  const door = useIntercomStore()
  const alarms = useAlarmsStore()
  // A page that is loaded anew at night doesn't light up the bedroom.
  const isAsleep = ref(readStored(ASLEEP_KEY, ofThisTab) !== null)
  document.documentElement.removeAttribute('data-asleep')
  /** Nobody touches a panel while he talks, nor while he watches who is at the door. */
  const isInUse = computed(
    () =>
      isRinging.value ||
      isTalking.value ||
      door.activeCall !== null ||
      alarms.ringingAlarm !== null,
  )
  let timer: ReturnType<typeof setTimeout> | undefined

  function arm() {
    clearTimeout(timer)
    const seconds = self.settings.screensaverTimeout
    if (seconds > 0 && !isInUse.value) timer = setTimeout(sleep, seconds * 1000)
  }

  function sleep() {
    isAsleep.value = true
    self.reportSleeping(true)
  }

  function wake() {
    if (isAsleep.value) {
      isAsleep.value = false
      self.reportSleeping(false)
    }
    arm()
  }

  const stir = () => {
    if (!isAsleep.value) arm()
  }
  // On the whole page: dialogs lie outside the shell.
  useEventListener(document, ['touchstart', 'mousemove', 'click', 'keydown'], stir, {
    passive: true,
    capture: true,
  })
  stir()
  // At the start the hub's settings come after the first timer: "never" has to stop that, too.
  watch(() => self.settings.screensaverTimeout, stir)
  // Whoever rings wants to be seen; when the call is over, the time without a touch begins.
  watch(isInUse, wake)
  // Whoever registers counts as awake.
  onHubEvent('touch:registered', () => {
    if (isAsleep.value) self.reportSleeping(true)
  })
  function note(asleep: boolean) {
    isPageCovered.value = asleep
    writeStored(ASLEEP_KEY, asleep ? 'true' : null, ofThisTab)
  }
  watch(isAsleep, note, { immediate: true })
  onScopeDispose(() => {
    clearTimeout(timer)
    note(false)
  })

  return { isAsleep, wake }
}

import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { useAlarmsStore } from '@/automation/timekeeping/useAlarmsStore'
import { useIntercomStore } from '@/calls/doorphone/useIntercomStore'
import { isTalking } from '@/calls/talks'
import { onHubEvent } from '@/core/hubEvents'
import { tabStorage, readStored, writeStored } from '@/core/storage'
import { isRinging } from '@/media/audio/callTones'
import { isPageCovered } from '@/ui/useIsVisible'
import { useThisPanelStore } from '../useThisPanelStore'

const ASLEEP_KEY = 'yavo_panel_asleep'

/** Puts the panel to sleep if nobody touches it for some time. */
export function useScreensaver() {
  const thisPanel = useThisPanelStore()
  const intercom = useIntercomStore()
  const alarms = useAlarmsStore()
  // After a reload, the panel is still asleep. Otherwise a reload at night would light up the
  // bedroom.
  const isAsleep = ref(readStored(ASLEEP_KEY, tabStorage) !== null)
  // `data-asleep` keeps the page black while it loads. From now on, the screensaver covers it.
  document.documentElement.removeAttribute('data-asleep')
  /**
   * True if the panel is needed although nobody touches it: during a call, while somebody is at the
   * door, and while an alarm is ringing.
   */
  const isInUse = computed(
    () =>
      isRinging.value ||
      isTalking.value ||
      intercom.activeCall !== null ||
      alarms.ringingAlarm !== null,
  )
  let timer: ReturnType<typeof setTimeout> | undefined

  function startTimer() {
    clearTimeout(timer)
    const seconds = thisPanel.settings.screensaverTimeout
    if (seconds > 0 && !isInUse.value) timer = setTimeout(sleep, seconds * 1000)
  }

  function sleep() {
    isAsleep.value = true
    thisPanel.reportSleeping(true)
  }

  function wake() {
    if (isAsleep.value) {
      isAsleep.value = false
      thisPanel.reportSleeping(false)
    }
    startTimer()
  }

  const restartTimer = () => {
    if (!isAsleep.value) startTimer()
  }
  // Listen on the whole document, because dialogs are outside the element of `PanelLayout`.
  useEventListener(document, ['touchstart', 'mousemove', 'click', 'keydown'], restartTimer, {
    passive: true,
    capture: true,
  })
  restartTimer()
  // The hub's settings arrive after the first timer was started. If they say "never", that timer
  // has to stop.
  watch(() => thisPanel.settings.screensaverTimeout, restartTimer)
  // Wake up when a call or an alarm begins. At the end of the call or alarm, `wake` starts the
  // timer again.
  watch(isInUse, wake)
  // After a registration, the hub assumes that the panel is awake, so report again that it is
  // asleep.
  onHubEvent('touch:registered', () => {
    if (isAsleep.value) thisPanel.reportSleeping(true)
  })
  function storeAsleep(asleep: boolean) {
    isPageCovered.value = asleep
    writeStored(ASLEEP_KEY, asleep ? 'true' : null, tabStorage)
  }
  watch(isAsleep, storeAsleep, { immediate: true })
  onScopeDispose(() => {
    clearTimeout(timer)
    storeAsleep(false)
  })

  return { isAsleep, wake }
}

import {
  computed,
  onScopeDispose,
  shallowRef,
  toValue,
  watch,
  type MaybeRefOrGetter,
  type WritableComputedRef,
} from 'vue'
import { hasSlept } from '@/core/async'

/** How long an accepted value stays on the screen if the device doesn't report it. */
const SETTLE_MS = 3000

interface SetpointOptions<T> {
  /** Returns the value that the hub has reported. */
  reading: () => T
  /** Sends a value to the hub. Resolves to whether the hub accepted it. */
  send: (value: T) => Promise<boolean>
  /** Debounces: a value is sent only when it hasn't changed for this many milliseconds. */
  debounceMs?: MaybeRefOrGetter<number>
  /**
   * For controls that calculate the next value from the shown one, such as "+" and "−". Called with
   * a value that the hub has accepted, but the device has not reported yet. `reading` has to return
   * this value until the next report. Otherwise the old reading would appear again after
   * `SETTLE_MS`, and "+" would start from it.
   */
  assume?: (value: T) => void
  /**
   * When the result of this function changes, a value that has not been sent yet is dropped. For
   * example, a new brightness must not switch on a light that the user has just switched off.
   */
  cancelWhenChanged?: () => unknown
}

/**
 * Returns the model for a slider, bar or dial that controls a device. It shows the user's value
 * until the device has reported it, so that the handle doesn't jump back. Requests are sent one
 * after another. If the value changes several times during a request, only the newest value is sent
 * next.
 */
export function useSetpoint<T>({
  reading,
  send,
  debounceMs = 0,
  assume,
  cancelWhenChanged,
}: SetpointOptions<T>): WritableComputedRef<T> {
  const userChoice = shallowRef<{ value: T; at: number }>()
  let sentChoice: { value: T } | undefined
  /**
   * Values that were sent before the newest one. The device may still report them after the hub has
   * accepted the newest value. Such a late report must not replace the newest value on the screen.
   */
  const earlierValues = new Set<T>()
  let sending = false
  let debounceTimer: ReturnType<typeof setTimeout> | undefined
  let settleTimer: ReturnType<typeof setTimeout> | undefined

  function choose(value: T) {
    userChoice.value = { value, at: Date.now() }
    clearTimeout(settleTimer)
    clearTimeout(debounceTimer)
    const delay = toValue(debounceMs)
    if (delay) debounceTimer = setTimeout(sendNewest, delay)
    else void sendNewest()
  }

  async function sendNewest() {
    debounceTimer = undefined
    if (sending) return
    sending = true
    let isAccepted = false
    try {
      while (userChoice.value && userChoice.value !== sentChoice && !debounceTimer) {
        if (hasSlept(userChoice.value.at)) {
          isAccepted = false
          break
        }
        if (sentChoice) earlierValues.add(sentChoice.value)
        sentChoice = userChoice.value
        earlierValues.delete(sentChoice.value)
        const oldReading = reading()
        isAccepted = await send(sentChoice.value)
        const isReported = !Object.is(reading(), oldReading) && !earlierValues.has(reading())
        if (isAccepted && !isReported) assume?.(sentChoice.value)
      }
    } finally {
      sending = false
    }
    if (debounceTimer) return
    if (!isAccepted) showReported()
    else if (!Object.is(reading(), sentChoice?.value)) waitForReport()
    else if (!assume) showReported()
  }

  function waitForReport() {
    clearTimeout(settleTimer)
    settleTimer = setTimeout(showReported, SETTLE_MS)
  }

  function showReported() {
    clearTimeout(settleTimer)
    userChoice.value = undefined
    sentChoice = undefined
    earlierValues.clear()
  }

  function dropUnsent() {
    clearTimeout(debounceTimer)
    debounceTimer = undefined
    if (sending) userChoice.value = undefined
    else showReported()
  }

  watch(reading, (value) => {
    if (sending || debounceTimer) return
    if (earlierValues.has(value)) waitForReport()
    else if (!assume || !Object.is(value, userChoice.value?.value)) showReported()
  })
  if (cancelWhenChanged) watch(cancelWhenChanged, dropUnsent, { flush: 'sync' })
  // Don't cancel values that are still waiting to be sent: a user who changes a value and closes
  // the dialog wants that value.
  onScopeDispose(() => clearTimeout(settleTimer))

  return computed({
    get: () => (userChoice.value ? userChoice.value.value : reading()),
    set: choose,
  })
}

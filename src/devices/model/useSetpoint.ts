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

/** How long an accepted value is shown while the device has not reported it. */
const SETTLE_MS = 3000

interface SetpointOptions<T> {
  /** Returns the value that the hub has reported. */
  reading: () => T
  /** Sends a value to the hub. Resolves to whether the hub accepted it. */
  send: (value: T) => Promise<boolean>
  /** Debounces: a value is sent only when it hasn't changed for this many milliseconds. */
  debounceMs?: MaybeRefOrGetter<number>
  /**
   * Called with an accepted value that the device has not reported yet. The caller then has to
   * return it from `reading` until the next report. Use this if the user's next step starts from
   * the shown value, as with "+" and "−". Without it, the old reading appears again if the device
   * reports nothing for a while.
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
  const chosen = shallowRef<{ value: T; at: number }>()
  let sent: { value: T } | undefined
  /**
   * Values that were sent before the last one. Their reports can still arrive after the response to
   * the last one, and must not replace it on the screen.
   */
  const earlierValues = new Set<T>()
  let sending = false
  let debounceTimer: ReturnType<typeof setTimeout> | undefined
  let settleTimer: ReturnType<typeof setTimeout> | undefined

  function choose(value: T) {
    chosen.value = { value, at: Date.now() }
    clearTimeout(settleTimer)
    clearTimeout(debounceTimer)
    const pause = toValue(debounceMs)
    if (pause) debounceTimer = setTimeout(run, pause)
    else void run()
  }

  async function run() {
    debounceTimer = undefined
    if (sending) return
    sending = true
    let accepted = false
    try {
      while (chosen.value && chosen.value !== sent && !debounceTimer) {
        if (hasSlept(chosen.value.at)) {
          accepted = false
          break
        }
        if (sent) earlierValues.add(sent.value)
        sent = chosen.value
        earlierValues.delete(sent.value)
        const before = reading()
        accepted = await send(sent.value)
        const isReported = !Object.is(reading(), before) && !earlierValues.has(reading())
        if (accepted && !isReported) assume?.(sent.value)
      }
    } finally {
      sending = false
    }
    if (debounceTimer) return
    if (!accepted) showReported()
    else if (!Object.is(reading(), sent?.value)) waitForReport()
    else if (!assume) showReported()
  }

  function waitForReport() {
    clearTimeout(settleTimer)
    settleTimer = setTimeout(showReported, SETTLE_MS)
  }

  function showReported() {
    clearTimeout(settleTimer)
    chosen.value = undefined
    sent = undefined
    earlierValues.clear()
  }

  function dropUnsent() {
    clearTimeout(debounceTimer)
    debounceTimer = undefined
    if (sending) chosen.value = undefined
    else showReported()
  }

  watch(reading, (value) => {
    if (sending || debounceTimer) return
    if (earlierValues.has(value)) waitForReport()
    else if (!assume || !Object.is(value, chosen.value?.value)) showReported()
  })
  if (cancelWhenChanged) watch(cancelWhenChanged, dropUnsent, { flush: 'sync' })
  // Don't cancel values that are still waiting to be sent: a user who changes a value and closes
  // the dialog wants that value.
  onScopeDispose(() => clearTimeout(settleTimer))

  return computed({ get: () => (chosen.value ? chosen.value.value : reading()), set: choose })
}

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
  rest?: MaybeRefOrGetter<number>
  /**
   * Called with an accepted value that the device has not reported yet. The caller then has to
   * return it from `reading` until the next report. Use this if users count on from the shown
   * value, as with "+" and "−". Without it, the old reading appears again if the device reports
   * nothing for a while.
   */
  assume?: (value: T) => void
  /**
   * When the result of this function changes, a value that has not been sent yet is dropped. For
   * example, a new brightness must not switch on a light that the user has just switched off.
   */
  overruled?: () => unknown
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
  rest = 0,
  assume,
  overruled,
}: SetpointOptions<T>): WritableComputedRef<T> {
  const asked = shallowRef<{ value: T; at: number }>()
  let sent: { value: T } | undefined
  /**
   * Values that were sent before the last one. Their reports can still arrive after the response to
   * the last one, and must not replace it on the screen.
   */
  const passed = new Set<T>()
  let sending = false
  let resting: ReturnType<typeof setTimeout> | undefined
  let settling: ReturnType<typeof setTimeout> | undefined

  function ask(value: T) {
    asked.value = { value, at: Date.now() }
    clearTimeout(settling)
    clearTimeout(resting)
    const pause = toValue(rest)
    if (pause) resting = setTimeout(run, pause)
    else void run()
  }

  async function run() {
    resting = undefined
    if (sending) return
    sending = true
    let accepted = false
    try {
      while (asked.value && asked.value !== sent && !resting) {
        if (hasSlept(asked.value.at)) {
          accepted = false
          break
        }
        if (sent) passed.add(sent.value)
        sent = asked.value
        passed.delete(sent.value)
        const before = reading()
        accepted = await send(sent.value)
        const isReported = !Object.is(reading(), before) && !passed.has(reading())
        if (accepted && !isReported) assume?.(sent.value)
      }
    } finally {
      sending = false
    }
    if (resting) return
    if (!accepted) followHub()
    else if (!Object.is(reading(), sent?.value)) settle()
    else if (!assume) followHub()
  }

  function settle() {
    clearTimeout(settling)
    settling = setTimeout(followHub, SETTLE_MS)
  }

  function followHub() {
    clearTimeout(settling)
    asked.value = undefined
    sent = undefined
    passed.clear()
  }

  function drop() {
    clearTimeout(resting)
    resting = undefined
    if (sending) asked.value = undefined
    else followHub()
  }

  watch(reading, (value) => {
    if (sending || resting) return
    if (passed.has(value)) settle()
    else if (!assume || !Object.is(value, asked.value?.value)) followHub()
  })
  if (overruled) watch(overruled, drop, { flush: 'sync' })
  // Don't cancel values that are still waiting to be sent: a user who changes a value and closes
  // the dialog wants that value.
  onScopeDispose(() => clearTimeout(settling))

  return computed({ get: () => (asked.value ? asked.value.value : reading()), set: ask })
}

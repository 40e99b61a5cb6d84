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
  /** What the hub says. */
  reading: () => T
  /** Asks the hub for a value and answers whether it was accepted. */
  send: (value: T) => Promise<boolean>
  /** Sends only once the value has rested for so many milliseconds; asked at each change. */
  rest?: MaybeRefOrGetter<number>
  /**
   * For what people count on from: takes an accepted value for the reading until the next report.
   * Without this, the hub's last word shows again when the device reports nothing for a while.
   */
  assume?: (value: T) => void
  /** When this changes, a value that still waits for its turn is dropped: somebody means otherwise. */
  overruled?: () => unknown
}

/**
 * What a slider, a bar or a dial is bound to. Requests go out one at a time and in order; of the
 * values that come meanwhile only the newest is sent. It shows the hand's value until the hub's word
 * about it has arrived, so that nothing jumps back under the finger.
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
  /** Values on the way to the last one: their reports may come after its answer. */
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
  // What was asked for still goes out: a person who closes a dialog means the last value.
  onScopeDispose(() => clearTimeout(settling))

  return computed({ get: () => (asked.value ? asked.value.value : reading()), set: ask })
}

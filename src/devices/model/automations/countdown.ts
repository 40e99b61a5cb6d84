import { onScopeDispose, ref, type Ref } from 'vue'

const SECOND = 1000

/** Formats milliseconds as `4:07`, or as `1:05:09` from one hour on. Rounds up to whole seconds. */
export function formatCountdown(ms: number): string {
  if (!(ms > 0)) return '0:00'
  const totalSeconds = Math.ceil(ms / SECOND)
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0')
  const hours = Math.floor(totalSeconds / 3600)
  const minutes = (totalSeconds % 3600) / 60
  const start = hours ? `${hours}:${twoDigits(minutes)}` : String(Math.floor(minutes))
  return `${start}:${twoDigits(totalSeconds % 60)}`
}

function everySecond(tick: () => void) {
  const timer = setInterval(tick, SECOND)
  onScopeDispose(() => clearInterval(timer))
}

/**
 * Returns the text of a countdown to the ISO timestamp that `source` returns. Without a timestamp,
 * the text is empty.
 */
export function useIsoCountdown(source: () => string | null | undefined): Ref<string> {
  const text = ref('')
  const tick = () => {
    const time = source()
    text.value = time ? formatCountdown(Date.parse(time) - Date.now()) : ''
  }
  tick()
  everySecond(tick)
  return text
}

/**
 * Returns the text of a countdown of the seconds that `source` returns. Every second, the shown
 * time is reduced by one. But if it differs from `source` by more than 1.5 seconds, for example
 * because the device's timer was restarted, the countdown continues from the seconds in `source`.
 */
export function useSecondsCountdown(source: () => number | null | undefined): Ref<string> {
  const remaining = () => {
    const seconds = source()
    return seconds === null || seconds === undefined ? null : seconds * SECOND
  }
  const format = (ms: number) => (ms > 0 ? formatCountdown(ms) : '')
  let shownRemaining = Math.max(0, remaining() ?? 0)
  const text = ref(format(shownRemaining))
  everySecond(() => {
    const reported = remaining()
    if (reported === null) {
      text.value = ''
      return
    }
    const hasJumped = Math.abs(reported - shownRemaining) > 1.5 * SECOND
    shownRemaining = hasJumped ? reported : Math.max(0, shownRemaining - SECOND)
    text.value = format(shownRemaining)
  })
  return text
}

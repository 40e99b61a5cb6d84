import { onScopeDispose, reactive } from 'vue'

export type StatusTone = 'neutral' | 'good' | 'warn' | 'bad' | 'info'

export interface StatusLine {
  text: string
  tone: StatusTone
  /**
   * Shows a text for 3 s, or for `ms`. With Infinity the text stays until the next `show` or
   * `clear`.
   */
  show(text: string, tone?: StatusTone, ms?: number): void
  clear(): void
}

const SHOWN_MS = 3_000

/** Holds the text for a `UiStatusLine`, such as "Saved" or the reason for an error. */
export function useStatusLine(): StatusLine {
  let timer: ReturnType<typeof setTimeout> | undefined

  const status = reactive<StatusLine>({
    text: '',
    tone: 'neutral',
    show(text, tone = 'neutral', ms = SHOWN_MS) {
      clearTimeout(timer)
      status.text = text
      status.tone = tone
      if (ms < Infinity) timer = setTimeout(status.clear, ms)
    },
    clear() {
      clearTimeout(timer)
      status.text = ''
    },
  })

  onScopeDispose(() => clearTimeout(timer))
  return status
}

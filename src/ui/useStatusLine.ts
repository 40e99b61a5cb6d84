import { onScopeDispose, reactive } from 'vue'

export type StatusTone = 'neutral' | 'good' | 'warn' | 'bad' | 'info'

export interface StatusLine {
  text: string
  tone: StatusTone
  /** Clears itself after 3 s, or after `ms`; with Infinity it stays until the next one. */
  show(text: string, tone?: StatusTone, ms?: number): void
  clear(): void
}

const SHOWN_MS = 3_000

/** A short message beside what it speaks of: "Saved", or why it was not. */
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

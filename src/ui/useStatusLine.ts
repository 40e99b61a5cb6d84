import { onScopeDispose, reactive } from 'vue'

export type StatusTone = 'neutral' | 'good' | 'warn' | 'bad' | 'info'

export interface StatusLine {
  text: string
  tone: StatusTone
  show(text: string, tone?: StatusTone): void
  clear(): void
}

const showFor = 3_000

/** A short message beside what it speaks of: "Saved", or why it was not. */
export function useStatusLine(): StatusLine {
  let timer: ReturnType<typeof setTimeout> | undefined

  const status = reactive<StatusLine>({
    text: '',
    tone: 'neutral',
    show(text, tone = 'neutral') {
      clearTimeout(timer)
      status.text = text
      status.tone = tone
      timer = setTimeout(status.clear, showFor)
    },
    clear() {
      clearTimeout(timer)
      status.text = ''
    },
  })

  onScopeDispose(() => clearTimeout(timer))
  return status
}

import { useStatusLine, type StatusLine } from '@/ui/useStatusLine'

/**
 * A status line that shows the result until the form's next action. Other status lines hide it
 * after a while.
 */
export function useFormStatus(errorPrefix = 'error: '): StatusLine {
  const status = useStatusLine()
  const { show } = status
  status.show = (text, tone) => show(text.replace(/^Error: /, errorPrefix), tone, Infinity)
  return status
}

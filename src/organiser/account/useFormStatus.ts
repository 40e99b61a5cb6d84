import { useStatusLine, type StatusLine } from '@/ui/useStatusLine'

/**
 * Like `useStatusLine`, but a message stays until the form's next action instead of disappearing
 * after a few seconds.
 */
export function useFormStatus(errorPrefix = 'error: '): StatusLine {
  const status = useStatusLine()
  const { show } = status
  status.show = (text, tone) => show(text.replace(/^Error: /, errorPrefix), tone, Infinity)
  return status
}

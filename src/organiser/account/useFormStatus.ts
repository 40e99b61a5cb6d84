import { useStatusLine, type StatusLine } from '@/ui/useStatusLine'

/** How a form of this page went: it stands there until the form's next action. */
export function useFormStatus(failure = 'error: '): StatusLine {
  const status = useStatusLine()
  const { show } = status
  status.show = (text, tone) => show(text.replace(/^Error: /, failure), tone, Infinity)
  return status
}

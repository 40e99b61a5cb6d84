import { reactive } from 'vue'
import { useStatusLine, type StatusLine } from './useStatusLine'

export interface Actions {
  /** A request is under way. */
  busy: boolean
  status: StatusLine
  /** Answers whether the hub did it. A press while another request runs does nothing. */
  run(request: () => Promise<unknown>, done?: string): Promise<boolean>
  fail(error: unknown): void
}

/**
 * What a section or dialog asks of the hub, one request at a time, told in the section's own
 * line: success for three seconds, a failure until the next attempt. Several can share one line.
 */
export function useActions(status = useStatusLine()): Actions {
  const actions = reactive<Actions>({
    busy: false,
    status,
    async run(request, done) {
      if (actions.busy) return false
      actions.busy = true
      status.clear()
      try {
        await request()
        if (done) status.show(done, 'good')
        return true
      } catch (error) {
        actions.fail(error)
        return false
      } finally {
        actions.busy = false
      }
    },
    fail(error) {
      status.show(`Error: ${reasonOf(error)}`, 'bad', Infinity)
    },
  })
  return actions
}

export const reasonOf = (error: unknown, fallback = 'Unknown error'): string =>
  (error instanceof Error && error.message) || fallback

import { reactive } from 'vue'
import { noticeDialog } from './confirmDialog'
import { useAsker } from './useAsker'
import { useStatusLine, type StatusLine } from './useStatusLine'

/** How the outcome is told. */
export interface Told {
  /** Without it, success speaks for itself. */
  done?: string
  /** What a failure without a reason says. */
  failed?: string
  /** Stands before the reason; in a line "Error: ", elsewhere nothing. */
  lead?: string
  /** What the log calls the failure, if not `failed`. */
  log?: string
  /** It changes nothing: whoever has left doesn't miss the answer. */
  isRead?: boolean
}

export interface Actions {
  /** A request is under way. */
  busy: boolean
  /** Stays empty where toasts or notices tell. */
  status: StatusLine
  /**
   * Answers whether the hub did it. A press while another request runs does nothing. `told` may be
   * just what success says.
   */
  run(request: () => Promise<unknown>, told?: string | Told): Promise<boolean>
  fail(error: unknown): void
}

/**
 * What a section or dialog asks of the hub, one request at a time. It is told in the section's own
 * line, success for three seconds, a failure until the next attempt, and several can share one line;
 * or by toasts; or by notices, which nobody can miss. A refusal that comes after its line has gone
 * is told by a toast.
 */
export function useActions(where: StatusLine | 'toast' | 'notice' = useStatusLine()): Actions {
  const isLine = typeof where !== 'string'
  const status = isLine ? where : useStatusLine()
  const ask = useAsker()

  function refuse(error: unknown, told: Told = {}, asker = ask()) {
    const { lead = isLine ? 'Error: ' : '', failed, isRead } = told
    const text = lead + reasonOf(error, failed)
    if (isLine) {
      status.show(text, 'bad', Infinity)
      if (!isRead) asker.refusedIfGone(text)
    } else if (where === 'toast') asker.refused(text)
    else if (asker.isSame()) void noticeDialog(text)
  }

  const actions = reactive<Actions>({
    busy: false,
    status,
    async run(request, how = {}) {
      if (actions.busy) return false
      const told = typeof how === 'string' ? { done: how } : how
      const asker = ask()
      actions.busy = true
      status.clear()
      try {
        await request()
        if (told.done && isLine) status.show(told.done, 'good')
        else if (told.done) asker.done(told.done)
        return true
      } catch (error) {
        const log = told.log ?? told.failed
        if (log) console.error(`${log}:`, error)
        refuse(error, told, asker)
        return false
      } finally {
        actions.busy = false
      }
    },
    fail: (error) => refuse(error),
  })
  return actions
}

export const reasonOf = (error: unknown, fallback = 'Unknown error'): string =>
  (error instanceof Error && error.message) || fallback

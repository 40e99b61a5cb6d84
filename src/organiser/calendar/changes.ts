import { ref } from 'vue'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiSend, isUnanswered, type ChangeMethod } from '@/core/transport'

export type Call = [method: ChangeMethod, path: string]

/**
 * What the calendar asks of the hub. Nothing is thrown: `error` keeps the last refusal. `reread` is
 * called where only the hub knows whether it has made a change.
 */
export function calendarChanges(reread: () => Promise<void>) {
  const error = ref<string | null>(null)

  function report(what: string, reason: unknown): string {
    const text = (reason as Error).message || `Failed to ${what}`
    error.value = text
    return text
  }

  /** Once the hub has made the change, `done` takes it over. Null when it was refused. */
  async function make<T>(
    what: string,
    request: () => Promise<T>,
    done: (answer: T) => void = () => {},
  ): Promise<{ answer: T } | null> {
    const isSame = sameSession()
    try {
      const answer = await request()
      if (!isSame()) return null
      done(answer)
      return { answer }
    } catch (reason) {
      if (!isSame()) return null
      report(what, reason)
      if (isUnanswered(reason)) void reread()
      return null
    }
  }

  const send = <T>(
    what: string,
    [method, path]: Call,
    body: object | null,
    done?: (answer: T) => void,
  ) => make(what, () => apiSend<T>(method, path, body), done)

  const clearError = () => {
    error.value = null
  }
  onSessionEnd(clearError)

  return { error, clearError, report, make, send }
}

import { ref } from 'vue'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiSend, isHubUnavailable, type ChangeMethod } from '@/core/transport'

export type Call = [method: ChangeMethod, path: string]

/**
 * Sends the calendar's changes to the hub. Instead of throwing, it stores the last error message in
 * `error`. After a request without a response it calls `reread`, because the hub may have made the
 * change anyway.
 */
export function createChangeSender(reread: () => Promise<void>) {
  const error = ref<string | null>(null)

  function setError(what: string, reason: unknown): string {
    const text = (reason as Error).message || `Failed to ${what}`
    error.value = text
    return text
  }

  /**
   * Awaits a request and passes the response to `done`, which updates the store. Returns null if
   * the request failed.
   */
  async function awaitChange<T>(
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
      setError(what, reason)
      if (isHubUnavailable(reason)) void reread()
      return null
    }
  }

  const send = <T>(
    what: string,
    [method, path]: Call,
    body: object | null,
    done?: (answer: T) => void,
  ) => awaitChange(what, () => apiSend<T>(method, path, body), done)

  const clearError = () => {
    error.value = null
  }
  onSessionEnd(clearError)

  return { error, clearError, setError, awaitChange, send }
}

import { ref } from 'vue'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiSend, isHubUnavailable, nullIfNoRecord, type ChangeMethod } from '@/core/transport'

export type Endpoint = [method: ChangeMethod, path: string]

/**
 * Sends the calendar's changes to the hub. Instead of throwing, it stores the last error message in
 * `error`. After a request without a response it calls `reread`, because the hub may have made the
 * change anyway.
 */
export function createChangeSender(reread: () => Promise<void>) {
  const error = ref<string | null>(null)

  function setError(action: string, reason: unknown): string {
    const text = (reason as Error).message || `Failed to ${action}`
    error.value = text
    return text
  }

  /**
   * Awaits a request and passes the response to `onSuccess`, which updates the store. Returns null
   * if the request failed. Some hubs respond only "OK": `answer` is then null, and if there is
   * something to update, everything is loaded again instead.
   */
  async function awaitChange<T>(
    action: string,
    request: () => Promise<T>,
    onSuccess?: (answer: T) => void,
  ): Promise<{ answer: T | null } | null> {
    const isSame = sameSession()
    try {
      const answer = nullIfNoRecord(await request())
      if (!isSame()) return null
      if (answer !== null) onSuccess?.(answer)
      else if (onSuccess) void reread()
      return { answer }
    } catch (reason) {
      if (!isSame()) return null
      setError(action, reason)
      if (isHubUnavailable(reason)) void reread()
      return null
    }
  }

  const send = <T>(
    action: string,
    [method, path]: Endpoint,
    body: object | null,
    onSuccess?: (answer: T) => void,
  ) => awaitChange(action, () => apiSend<T>(method, path, body), onSuccess)

  const clearError = () => {
    error.value = null
  }
  onSessionEnd(clearError)

  return { error, clearError, setError, awaitChange, send }
}

import type { ApiOptions } from '../transport'

/* The messages on the relay's `request` channel. Each one is a JSON object. */

export interface RelayRequest {
  id: string
  method: string
  /** Path and query, as in a direct request to the hub. */
  path: string
  headers: Record<string, string>
  body?: string
}

export interface RelayResponse {
  id: string
  status?: number
  statusText?: string
  headers?: Record<string, string>
  body?: string
  /** The reason why the request failed. After a success it is missing. */
  error?: string
}

export type RelayAnswer = Required<Omit<RelayResponse, 'id' | 'error'>>

/**
 * True if the relay can carry a request. Its messages are text, so files have to go by plain HTTP,
 * in both directions.
 */
export function canUseRelay({ body, bytes }: ApiOptions): boolean {
  if (bytes) return false
  if (body instanceof FormData)
    return [...body.values()].every((value) => typeof value === 'string')
  return body === undefined || body === null || typeof body === 'string'
}

const TIMEOUT_MS = 30_000

interface PendingRequest {
  resolve: (answer: RelayAnswer) => void
  reject: (error: Error) => void
  timer?: ReturnType<typeof setTimeout>
}

/** Assigns each response to its request by the id, because responses can arrive in any order. */
export function createExchange(send: (request: RelayRequest) => void) {
  const pendingRequests = new Map<string, PendingRequest>()

  function removePending(id: string): PendingRequest | undefined {
    const entry = pendingRequests.get(id)
    pendingRequests.delete(id)
    clearTimeout(entry?.timer)
    return entry
  }

  /**
   * Sends a request and waits for its response. A slow request has no timeout, but it still
   * fails when the relay closes.
   */
  function sendAndWait(request: Omit<RelayRequest, 'id'>, slow = false): Promise<RelayAnswer> {
    const id = `req_${Date.now()}_${Math.random().toString(36).slice(2, 10)}`
    return new Promise((resolve, reject) => {
      const giveUp = () => removePending(id)?.reject(new Error('Request timeout'))
      const timer = slow ? undefined : setTimeout(giveUp, TIMEOUT_MS)
      pendingRequests.set(id, { resolve, reject, timer })
      try {
        send({ id, ...request })
      } catch (error) {
        removePending(id)?.reject(error as Error)
      }
    })
  }

  function handleResponse(response: RelayResponse) {
    const request = removePending(response.id)
    if (response.error) request?.reject(new Error(response.error))
    else {
      request?.resolve({
        status: response.status || 200,
        statusText: response.statusText || 'OK',
        headers: response.headers ?? {},
        body: response.body ?? '',
      })
    }
  }

  /**
   * Rejects all waiting requests. Call it when the relay has closed, because no response can arrive
   * any more.
   */
  function rejectAll(reason: string) {
    for (const id of [...pendingRequests.keys()]) removePending(id)?.reject(new Error(reason))
  }

  return { sendAndWait, handleResponse, rejectAll }
}

/** Reads the user's id from a token. Returns an empty text if the token contains no id. */
export function userIdOfToken(token: string): string {
  try {
    const payload = token.split('.')[1]!.replaceAll('-', '+').replaceAll('_', '/')
    const bytes = Uint8Array.from(atob(payload), (char) => char.charCodeAt(0))
    const claims = JSON.parse(new TextDecoder().decode(bytes)) as { id?: unknown; sub?: unknown }
    return String(claims.id ?? claims.sub ?? '')
  } catch {
    return ''
  }
}

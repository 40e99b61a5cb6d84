import type { ApiOptions } from '../transport'

/* What travels on the relay's `request` channel: one JSON object a message. */

export interface RelayRequest {
  id: string
  method: string
  /** Path and query, as the hub would be asked for them directly. */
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
  /** In place of an answer: why there is none. */
  error?: string
}

export type RelayAnswer = Required<Omit<RelayResponse, 'id' | 'error'>>

/** The relay's frames hold text: files, and answers that are files, take the other road. */
export function fitsRelay({ body, bytes }: ApiOptions): boolean {
  if (bytes) return false
  if (body instanceof FormData)
    return [...body.values()].every((value) => typeof value === 'string')
  return body === undefined || body === null || typeof body === 'string'
}

const TIMEOUT_MS = 30_000

interface Waiting {
  resolve: (answer: RelayAnswer) => void
  reject: (error: Error) => void
  timer?: ReturnType<typeof setTimeout>
}

/** Matches answers to requests by their id: they come back in any order. */
export function createExchange(send: (request: RelayRequest) => void) {
  const waiting = new Map<string, Waiting>()

  function take(id: string): Waiting | undefined {
    const entry = waiting.get(id)
    waiting.delete(id)
    clearTimeout(entry?.timer)
    return entry
  }

  /** A slow one has no time limit: it ends with its answer, or with the relay. */
  function ask(request: Omit<RelayRequest, 'id'>, slow = false): Promise<RelayAnswer> {
    const id = `req_${Date.now()}_${Math.random().toString(36).slice(2, 10)}`
    return new Promise((resolve, reject) => {
      const giveUp = () => take(id)?.reject(new Error('Request timeout'))
      const timer = slow ? undefined : setTimeout(giveUp, TIMEOUT_MS)
      waiting.set(id, { resolve, reject, timer })
      try {
        send({ id, ...request })
      } catch (error) {
        take(id)?.reject(error as Error)
      }
    })
  }

  function hear(frame: RelayResponse) {
    const request = take(frame.id)
    if (frame.error) request?.reject(new Error(frame.error))
    else {
      request?.resolve({
        status: frame.status || 200,
        statusText: frame.statusText || 'OK',
        headers: frame.headers ?? {},
        body: frame.body ?? '',
      })
    }
  }

  /** Ends every wait, for when no answer can come any more. */
  function abandon(reason: string) {
    for (const id of [...waiting.keys()]) take(id)?.reject(new Error(reason))
  }

  return { ask, hear, abandon }
}

/** Whose token this is, as the cloud service wants to be told; empty when it doesn't say. */
export function userIdOf(token: string): string {
  try {
    const payload = token.split('.')[1]!.replaceAll('-', '+').replaceAll('_', '/')
    const bytes = Uint8Array.from(atob(payload), (char) => char.charCodeAt(0))
    const claims = JSON.parse(new TextDecoder().decode(bytes)) as { id?: unknown; sub?: unknown }
    return String(claims.id ?? claims.sub ?? '')
  } catch {
    return ''
  }
}

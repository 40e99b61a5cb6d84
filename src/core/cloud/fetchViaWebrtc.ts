import { httpFetch, throwIfSlept, type ApiOptions } from '../transport'
import type { RelayAnswer, RelayRequest } from './relayFrames'

const CONNECTION_LOST_TEXT =
  'The connection was lost. The hub may have done this anyway, so check before you try again.'

/**
 * Sends a request to the hub over the relay. If the relay fails, the request is sent again by plain
 * HTTP. Slow requests are not repeated, because the hub may still be working on them.
 */
export async function fetchViaWebrtc(
  url: string,
  options: ApiOptions,
  sendRequest: (request: Omit<RelayRequest, 'id'>, slow?: boolean) => Promise<RelayAnswer>,
): Promise<Response> {
  const requestedAt = Date.now()
  try {
    const answer = sendRequest(toRelayRequest(url, options), options.slow)
    return toResponse(await Promise.race([answer, rejectOnAbort(options.signal)]))
  } catch (error) {
    if (options.slow) throw new Error(CONNECTION_LOST_TEXT, { cause: error })
    throwIfSlept(requestedAt, options)
    console.warn('[ApiRouter] WebRTC request failed, falling back to HTTP:', error)
    return httpFetch(url, options)
  }
}

function toRelayRequest(
  url: string,
  { method, headers, body }: ApiOptions,
): Omit<RelayRequest, 'id'> {
  const { pathname, search } = new URL(url, location.origin)
  const request = {
    method: method ?? 'GET',
    path: pathname + search,
    headers: Object.fromEntries(
      [...new Headers(headers)].map(([name, value]) => [toHeaderCase(name), value]),
    ),
  }
  if (body instanceof FormData) {
    request.headers['Content-Type'] = 'application/x-www-form-urlencoded'
    return { ...request, body: JSON.stringify(Object.fromEntries(body)) }
  }
  return typeof body === 'string' ? { ...request, body } : request
}

/** `Headers` returns names in lower case, but hubs expect `Content-Type`. */
const toHeaderCase = (name: string) => name.replace(/\b[a-z]/g, (letter) => letter.toUpperCase())

const rejectOnAbort = (signal: AbortSignal | null | undefined) =>
  new Promise<never>((_, reject) => {
    if (signal?.aborted) reject(signal.reason)
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true })
  })

const STATUSES_WITHOUT_BODY = [204, 205, 304]

function toResponse({ status, statusText, headers, body }: RelayAnswer): Response {
  return new Response(STATUSES_WITHOUT_BODY.includes(status) ? null : body, {
    status,
    statusText,
    headers,
  })
}

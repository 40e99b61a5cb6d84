import { httpFetch, throwIfSlept, type ApiOptions } from '../transport'
import type { RelayAnswer, RelayRequest } from './relayFrames'

const LOST =
  'The connection was lost. The hub may have done this anyway, so check before you try again.'

/**
 * Sends a request to the hub over the relay. If that fails, it is sent again by plain HTTP. Slow
 * requests are not repeated, because the hub may still be working on them.
 */
export async function fetchViaWebrtc(
  url: string,
  options: ApiOptions,
  sendRequest: (request: Omit<RelayRequest, 'id'>, slow?: boolean) => Promise<RelayAnswer>,
): Promise<Response> {
  const asked = Date.now()
  try {
    const answer = sendRequest(frameOf(url, options), options.slow)
    return responseOf(await Promise.race([answer, abortOf(options.signal)]))
  } catch (error) {
    if (options.slow) throw new Error(LOST, { cause: error })
    throwIfSlept(asked, options)
    console.warn('[ApiRouter] WebRTC request failed, falling back to HTTP:', error)
    return httpFetch(url, options)
  }
}

function frameOf(url: string, { method, headers, body }: ApiOptions): Omit<RelayRequest, 'id'> {
  const { pathname, search } = new URL(url, location.origin)
  const frame = {
    method: method ?? 'GET',
    path: pathname + search,
    headers: Object.fromEntries(
      [...new Headers(headers)].map(([name, value]) => [asWritten(name), value]),
    ),
  }
  if (body instanceof FormData) {
    frame.headers['Content-Type'] = 'application/x-www-form-urlencoded'
    return { ...frame, body: JSON.stringify(Object.fromEntries(body)) }
  }
  return typeof body === 'string' ? { ...frame, body } : frame
}

/** `Headers` returns names in lower case, but hubs expect `Content-Type`. */
const asWritten = (name: string) => name.replace(/\b[a-z]/g, (letter) => letter.toUpperCase())

const abortOf = (signal: AbortSignal | null | undefined) =>
  new Promise<never>((_, reject) => {
    if (signal?.aborted) reject(signal.reason)
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true })
  })

const BODILESS = [204, 205, 304]

function responseOf({ status, statusText, headers, body }: RelayAnswer): Response {
  return new Response(BODILESS.includes(status) ? null : body, { status, statusText, headers })
}

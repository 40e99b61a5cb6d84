import { hasSlept } from './async'
import { canUseRelay } from './cloud/relayFrames'
import { trackFirstScreenRequest } from './firstScreen'
import { transportHooks, type Credential } from './transportHooks'
import { getRuntimeConfig, hubApiUrl, isCloudMode } from './runtimeConfig'

export interface ApiOptions extends RequestInit {
  /** `none` sends no token, for the few requests that the hub accepts before sign-in. */
  credential?: 'session' | 'none'
  /** `{ip}:{port}` of another hub than the present one. The request goes there without a token. */
  hub?: string
  /**
   * Set this if the response is a file. The relay can't carry files, so the request goes by plain
   * HTTP.
   */
  bytes?: boolean
  /**
   * Set this if the hub may need minutes, for example to delete many records. The request then has
   * no timeout, and is never sent a second time.
   */
  slow?: boolean
  /**
   * Set this for very long responses, such as all devices of a home. They are decoded in a way that
   * would be slower for short ones.
   */
  long?: boolean
  /** Called during an upload with the part that has been sent, from 0 to 1. */
  onUploadProgress?: (fraction: number) => void
}

/** Thrown when the hub refuses a request. `data` is the response: parsed JSON, or text. */
export class ApiError extends Error {
  constructor(
    message: string,
    readonly status: number,
    readonly data: unknown = null,
  ) {
    super(message)
    this.name = 'ApiError'
  }
}

/** Returns the hub's own error message, if it sent one. */
export const hubErrorText = (error: unknown): string | undefined =>
  error instanceof ApiError ? reasonIn(error.data) : undefined

/** Replaces "API error: 500" by `text` when the hub refuses this request without a reason. */
export async function withRefusalText<T>(
  text: string | ((status: number) => string),
  request: Promise<T>,
): Promise<T> {
  try {
    return await request
  } catch (error) {
    if (
      !(error instanceof ApiError) ||
      hubErrorText(error) ||
      !error.message.startsWith(GENERIC_ERROR)
    ) {
      throw error
    }
    const { status, data } = error
    throw new ApiError(typeof text === 'string' ? text : text(status), status, data)
  }
}

/** True if the hub could not be reached, or was not ready. The same request may succeed later. */
export const isHubUnavailable = (error: unknown): boolean =>
  !(error instanceof ApiError) || error.status > 500

/**
 * True if the hub or the cloud service itself has refused the request, so that a retry is useless.
 * Both refuse with a JSON response. HTML and empty responses come from a router or proxy in
 * between.
 */
export const isRefusedByServer = (error: unknown): error is ApiError =>
  error instanceof ApiError &&
  typeof error.data === 'object' &&
  error.data !== null &&
  error.status < 500 &&
  ![408, 429].includes(error.status)

function reasonIn(answer: unknown): string | undefined {
  const error = (answer as { error?: unknown } | null)?.error
  return typeof error === 'string' && error ? error : undefined
}

/** The timeout for a response. Without it, a hub that hangs would keep screens loading for ever. */
const RESPONSE_TIMEOUT_MS = 60_000

export const UNREACHABLE_TEXT = "The home can't be reached"
const GENERIC_ERROR = 'API error:'
const TOO_LARGE = 'The file is too large'
const HTML_RESPONSE =
  'Received HTML instead of JSON from API. Check selected hub IP/port and API routing.'

let pendingChanges = 0
/** True while a change is on its way to the hub. Leaving the page could cancel the request. */
export const isSending = () => pendingChanges > 0

let notifyResult = (_isAccepted: boolean) => {}
/**
 * Sets the function that is called with true after each successful change, and with false after
 * each failed request.
 */
export const onChangeResult = (listener: typeof notifyResult) => void (notifyResult = listener)

/**
 * Sends a request with the user's token, and returns the response. Throws an `ApiError` if the hub
 * refuses.
 */
export async function apiRequest(path: string, options: ApiOptions = {}): Promise<Response> {
  const isChange = (options.method ?? 'GET') !== 'GET'
  if (isChange) pendingChanges++
  try {
    const response = await requestWithCredential(path, options)
    if (isChange) notifyResult(true)
    return response
  } catch (error) {
    notifyResult(false)
    throw error
  } finally {
    if (isChange) pendingChanges--
  }
}

async function requestWithCredential(path: string, options: ApiOptions): Promise<Response> {
  const url = (options.hub ? hubApiUrl(options.hub) : getRuntimeConfig().apiUrl) + path
  const isOpen = options.hub || options.credential === 'none'
  const credential = isOpen ? null : currentCredential()
  let response = await send(url, options, credential?.token)
  if (response.status === 401 && credential) {
    const renewedToken = await credential.onRefused()
    if (renewedToken) response = await send(url, options, renewedToken)
  }
  if (!response.ok) throw await errorFrom(response)
  return response
}

export function apiJson<T = unknown>(path: string, options?: ApiOptions): Promise<T> {
  return trackFirstScreenRequest(
    apiRequest(path, options).then((response) => parseJsonResponse(response, options?.long)),
  ) as Promise<T>
}

export type ChangeMethod = 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/**
 * Sends a change to the hub, with `record` as its JSON body. Returns null if the response is empty or
 * plain text, such as "OK".
 */
export async function apiSend<T = unknown>(
  method: ChangeMethod,
  path: string,
  record?: object | null,
  options?: Pick<ApiOptions, 'slow'>,
): Promise<T> {
  try {
    return await apiJson<T>(path, { ...options, method, body: record && JSON.stringify(record) })
  } catch (error) {
    if (isPlainTextSuccess(error)) return null as T
    throw error
  }
}

/**
 * Returns the hub's response to a change, or null if the hub only confirms the change by
 * `{ success: true }` instead of sending the record. For "OK", `apiSend` has returned null already.
 */
export function nullIfNoRecord<A>(answer: A): A {
  const fields = Object.entries(answer ?? {})
  const isConfirmation = fields.length === 1 && fields[0]!.join() === 'success,true'
  return isConfirmation ? (null as A) : answer
}

/** True if the hub has accepted a request with plain text, not with HTML or broken JSON. */
const isPlainTextSuccess = (error: unknown): boolean =>
  error instanceof ApiError &&
  error.status < 300 &&
  typeof error.data === 'string' &&
  !/^\s*[<{[]/.test(error.data)

/**
 * Deletes a record. If the hub doesn't know the record any more, that counts as success: another
 * user has deleted it, or the response to an earlier attempt got lost. With `apiSend`, the user
 * would see an error, and the record would stay on the screen unless an event of the hub removes
 * it.
 */
export async function apiDelete(path: string, options?: Pick<ApiOptions, 'slow'>): Promise<void> {
  try {
    await apiSend('DELETE', path, null, options)
  } catch (error) {
    const isNotFound =
      error instanceof ApiError && error.status === 404 && error.message !== HTML_RESPONSE
    // In cloud mode without a relay, the 404 came from the cloud service. It doesn't know the
    // home's records, so the record may still exist.
    const isFromHub = !isCloudMode() || (await transportHooks.relay?.whenOpen())
    if (!isNotFound || !isFromHub) throw error
  }
}

/** Parses a response. Returns null if its body is empty. */
export async function parseJsonResponse(response: Response, isLong = false): Promise<unknown> {
  // `response.text()` becomes several times slower if the text contains a single curly apostrophe.
  // `blob.text()` doesn't, so read long responses as a blob first.
  const text = await withUnreachableText(
    (isLong ? await withUnreachableText(response.blob()) : response).text(),
  )
  if (!text) return null
  try {
    return JSON.parse(text)
  } catch {
    const start = text.trim().slice(0, 80).toLowerCase()
    if (start.startsWith('<!doctype') || start.startsWith('<html')) {
      throw new ApiError(HTML_RESPONSE, response.status)
    }
    throw new ApiError('Received invalid JSON from API response.', response.status, text)
  }
}

interface ClientOptions extends ApiOptions {
  params?: Record<string, unknown>
  responseType?: 'json' | 'text' | 'blob'
}

const withBody =
  (method: string) =>
  async <T = unknown>(path: string, body?: unknown, options: ClientOptions = {}): Promise<T> =>
    sendAndParse<T>(path, { ...options, method, body: encodeBody(body) })

export const apiClient = {
  get<T = unknown>(path: string, { params, ...options }: ClientOptions = {}): Promise<T> {
    const query = new URLSearchParams()
    for (const [name, value] of Object.entries(params ?? {})) query.set(name, String(value))
    return sendAndParse<T>(params ? `${path}?${query}` : path, { ...options, method: 'GET' })
  },
  post: withBody('POST'),
  put: withBody('PUT'),
  patch: withBody('PATCH'),
  delete: <T = unknown>(path: string, options: ClientOptions = {}): Promise<T> =>
    sendAndParse<T>(path, { ...options, method: 'DELETE' }),
}

async function sendAndParse<T>(
  path: string,
  { responseType, ...options }: ClientOptions,
): Promise<T> {
  const response = await apiRequest(path, { bytes: responseType === 'blob', ...options })
  if (responseType === 'blob') return { data: await withUnreachableText(response.blob()) } as T
  if (responseType === 'text') return (await withUnreachableText(response.text())) as T
  return (await withUnreachableText(response.json())) as T
}

function encodeBody(body: unknown): BodyInit | undefined {
  if (body === undefined) return undefined
  return body instanceof FormData ? body : JSON.stringify(body)
}

function currentCredential(): Credential | null | undefined {
  const panel = transportHooks.panelCredential?.()
  return panel === undefined ? transportHooks.userCredential?.() : panel
}

function send(url: string, options: ApiOptions, token: string | undefined): Promise<Response> {
  const headers = new Headers(options.headers)
  if (!(options.body instanceof FormData)) headers.set('Content-Type', 'application/json')
  if (token) headers.set('Authorization', `Bearer ${token}`)
  return apiRouterFetch(url, { ...options, headers })
}

async function errorFrom(response: Response): Promise<ApiError> {
  const { status, statusText } = response
  const isTooLarge = status === 413
  try {
    const data = await parseJsonResponse(response)
    const fallbackText = isTooLarge ? TOO_LARGE : `${GENERIC_ERROR} ${status} ${statusText}`
    return new ApiError(reasonIn(data) ?? fallbackText, status, data)
  } catch (error) {
    // The response isn't JSON. A large file may have been refused by a proxy in front of the hub,
    // which responds with HTML.
    return isTooLarge ? new ApiError(TOO_LARGE, status) : (error as ApiError)
  }
}

/**
 * Sends a request over the relay in cloud mode. In other modes, or if the relay isn't open, the
 * request goes by plain HTTP.
 */
export async function apiRouterFetch(url: string, options: ApiOptions): Promise<Response> {
  if (!isCloudMode() || options.hub) return httpFetch(url, options)
  if (!canUseRelay(options)) {
    // Plain HTTP leads to the cloud service, which must not get files of the home.
    if (options.body) throw new Error('Files can only be sent while you are at home')
    return httpFetch(url, options)
  }
  const { relay } = transportHooks
  const requestedAt = Date.now()
  const isOpen = await relay?.whenOpen()
  throwIfSlept(requestedAt, options)
  if (relay && isOpen) return relay.fetch(url, options)
  console.warn('[ApiRouter] WebRTC not connected, falling back to HTTP')
  return httpFetch(url, options)
}

/**
 * Throws if the device has slept since the user requested a change, because the user doesn't expect
 * the change to happen hours later.
 */
export function throwIfSlept(requestedAt: number, { method = 'GET' }: ApiOptions) {
  if (method !== 'GET' && hasSlept(requestedAt)) throw new TypeError(UNREACHABLE_TEXT)
}

export function httpFetch(
  url: string,
  { onUploadProgress, ...options }: ApiOptions,
): Promise<Response> {
  if (onUploadProgress) return uploadFetch(url, options, onUploadProgress)
  const hasNoTimeout = options.slow || options.body instanceof FormData
  return withUnreachableText(
    hasNoTimeout ? fetch(url, options) : fetchWithResponseLimit(url, options),
  )
}

/**
 * Replaces the browser's message for a lost connection, because each browser has a different one.
 * The error is still a `TypeError`.
 */
async function withUnreachableText<T>(answer: Promise<T>): Promise<T> {
  try {
    return await answer
  } catch (error) {
    throw error instanceof TypeError ? new TypeError(UNREACHABLE_TEXT, { cause: error }) : error
  }
}

/**
 * Calls `fetch`, and cancels the request if the response doesn't begin in time. Once it has begun,
 * loading its body may take longer.
 */
async function fetchWithResponseLimit(
  url: string,
  { signal, ...options }: ApiOptions,
): Promise<Response> {
  signal?.throwIfAborted()
  const abortController = new AbortController()
  // The caller's signal also has to cancel a response whose body is still loading.
  signal?.addEventListener('abort', () => abortController.abort(signal.reason), { once: true })
  const timer = setTimeout(
    () => abortController.abort(new Error("The hub isn't responding")),
    RESPONSE_TIMEOUT_MS,
  )
  try {
    return await fetch(url, { ...options, signal: abortController.signal })
  } finally {
    clearTimeout(timer)
  }
}

/** Uploads by `XMLHttpRequest`, because `fetch` doesn't report progress. */
function uploadFetch(
  url: string,
  options: RequestInit,
  onProgress: (fraction: number) => void,
): Promise<Response> {
  options.signal?.throwIfAborted()
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open(options.method ?? 'GET', url)
    request.responseType = 'blob'
    new Headers(options.headers).forEach((value, name) => request.setRequestHeader(name, value))
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      if (lengthComputable && total > 0) onProgress(loaded / total)
    }
    request.onload = () => {
      const { status, statusText } = request
      const body = [204, 205, 304].includes(status) ? null : (request.response as Blob)
      const type = request.getResponseHeader('Content-Type')
      resolve(
        new Response(body, { status, statusText, headers: type ? { 'Content-Type': type } : {} }),
      )
    }
    request.onerror = () => reject(new TypeError(UNREACHABLE_TEXT))
    request.onabort = () => reject(new DOMException('The upload was cancelled.', 'AbortError'))
    options.signal?.addEventListener('abort', () => request.abort(), { once: true })
    request.send(options.body as XMLHttpRequestBodyInit | null)
  })
}

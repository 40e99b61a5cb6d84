import { HUB_UNREACHABLE, type SignOutReason } from './session'
import { ApiError, httpFetch, isRefusedByServer, parseJsonResponse } from './transport'
import type { User } from './user'

/*
 * The requests that sign users in, at a hub or at the cloud service. They can run before there is a
 * relay or a stored token. So they always use plain HTTP, and the caller passes the token.
 */

export interface CloudUser {
  id?: string
  email?: string
  [key: string]: unknown
}

export interface Tokens {
  accessToken: string
  refreshToken: string | null
}

export interface SignIn extends Tokens {
  user: User | null
}

export type Outcome = { success: true; data?: unknown } | { success: false; error: string }

/**
 * The timeout for requests that sign in or check a sign-in. Without it, they could wait for ever:
 * away from home, another device can have the hub's address, accept the connection and never
 * respond.
 */
export const REQUEST_TIMEOUT_MS = 8_000

type JsonObject = Record<string, unknown>

/**
 * Signs in at a hub. `email` may also be a user name. It is trimmed, because phone keyboards add a
 * space after a completed word.
 */
export async function requestSignIn(
  apiUrl: string,
  email: string,
  password: string,
): Promise<SignIn> {
  const credentials = { email: email.trim(), password }
  const signIn = parseSignIn(await post(`${apiUrl}/auth/login`, credentials))
  if (!signIn) throw new Error('The response contains no access token')
  return signIn
}

export const requestRegistration = (apiUrl: string, account: Record<string, string | undefined>) =>
  post(`${apiUrl}/auth/register`, account)

/** Reads the tokens and the user from a response. Returns null if it contains no token. */
export function parseSignIn(answer: JsonObject): SignIn | null {
  const accessToken = textOrNull(answer.accessToken) ?? textOrNull(answer.token)
  return accessToken
    ? { accessToken, refreshToken: textOrNull(answer.refreshToken), user: userOf(answer.user) }
    : null
}

export async function requestNewToken(apiUrl: string, refreshToken: string): Promise<string> {
  const url = `${apiUrl}/auth/refresh`
  const answer = await post(url, { refreshToken }, { 'X-Skip-Interceptor': 'true' })
  const token = textOrNull(answer.accessToken)
  // Status 401 signs the user out. With another error, the app would try to renew the token again
  // and again, and always get the same response.
  if (!token) throw new ApiError('The response contains no access token', 401, answer)
  return token
}

/** Returns the user to whom a token belongs. */
export async function requestUser(url: string, token: string): Promise<User> {
  const user = userOf(await get(url, token))
  if (!user) throw new Error('The response contains no user')
  return user
}

export async function requestCloudSignIn(
  cloudApiUrl: string,
  username: string,
  password: string,
): Promise<Tokens> {
  const credentials = { grant_type: 'password', username, password }
  const answer = await post(`${cloudApiUrl}/oauth2/token`, credentials)
  const accessToken =
    textOrNull(answer.access_token) ?? textOrNull(answer.accessToken) ?? textOrNull(answer.token)
  if (!accessToken) throw new Error('Cloud login failed')
  return {
    accessToken,
    refreshToken: textOrNull(answer.refresh_token) ?? textOrNull(answer.refreshToken),
  }
}

export const requestCloudUser = (cloudApiUrl: string, token: string): Promise<CloudUser> =>
  get(`${cloudApiUrl}/oauth2/userinfo`, token)

/** Returns the message to show for a failed request: the server's own, if it sent one. */
export function failureText(error: unknown, fallback: string): string {
  const answer = (error instanceof ApiError ? error.data : null) as JsonObject | null
  if (Array.isArray(answer?.error)) {
    const messages = answer.error.map((item: { message?: unknown } | null) =>
      textOrNull(item?.message),
    )
    return messages.filter(Boolean).join(', ') || fallback
  }
  return (
    textOrNull(answer?.error) ??
    textOrNull(answer?.message) ??
    (error instanceof Error && !answer ? textOrNull(error.message) : null) ??
    fallback
  )
}

/**
 * Returns the reason for ending the session when the request that checks the token has failed.
 * `HUB_UNREACHABLE` means that the server hasn't refused the token: the token is kept, and the
 * session continues when the server responds again.
 */
export function signOutReasonOf(error: unknown): SignOutReason {
  if (!isRefusedByServer(error)) return HUB_UNREACHABLE
  const message = error.status === 401 ? '' : failureText(error, '')
  return message ? { message } : 'auth.sessionExpired'
}

/** True if the server can be reached: it has accepted the request or refused it. */
export const hasResponse = (request: Promise<unknown>): Promise<boolean> =>
  request.then(() => true, isRefusedByServer)

/**
 * Returns the outcome that the form shows for a failed request, and logs the error's message. The
 * request itself must not be logged, because it contains a password.
 */
export function failedOutcome(summary: string, error: unknown): { success: false; error: string } {
  const message = failureText(error, summary)
  console.error(`${summary}:`, message)
  return { success: false, error: message }
}

const get = (url: string, token: string) =>
  send(url, { headers: { Authorization: `Bearer ${token}` } })

function post(
  url: string,
  body: object,
  headers: Record<string, string> = {},
): Promise<JsonObject> {
  return send(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
  })
}

/**
 * Sends a request by plain HTTP, even if a relay is open. Throws if the response takes longer than
 * `ms` milliseconds.
 */
export function fetchWithTimeout(ms: number, url: string, options: RequestInit): Promise<Response> {
  const signal = AbortSignal.timeout(ms)
  return httpFetch(url, { ...options, signal }).catch((error: unknown) => {
    throw signal.aborted ? new Error("The hub isn't responding") : error
  })
}

async function send(url: string, options: RequestInit): Promise<JsonObject> {
  const response = await fetchWithTimeout(REQUEST_TIMEOUT_MS, url, options)
  const answer = await parseJsonResponse(response)
  if (!response.ok) {
    throw new ApiError(
      `API error: ${response.status} ${response.statusText}`,
      response.status,
      answer,
    )
  }
  return typeof answer === 'object' && answer !== null ? (answer as JsonObject) : {}
}

const textOrNull = (value: unknown): string | null =>
  typeof value === 'string' && value ? value : null

/** Parses a user. Some hubs send the name as `fullName`. Returns null if there is no id. */
export function userOf(value: unknown): User | null {
  const { fullName, ...user } = (value ?? {}) as Partial<User> & { fullName?: string }
  return user.id ? ({ ...user, id: String(user.id), name: user.name || fullName } as User) : null
}

import { HOME_AWAY, type EndReason } from './session'
import { ApiError, httpFetch, parseJsonResponse } from './transport'
import type { User } from './user'

/*
 * The requests that sign people in, at a hub or at the cloud service. They carry their own
 * credential and always go by plain HTTP: nothing else works before they have been answered.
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

/** Away from home an address takes requests and never answers: nobody may wait for it for ever. */
export const PATIENCE_MS = 8_000

type Answer = Record<string, unknown>

/** The e-mail address may also be a user name. Phones put a blank after either. */
export async function signInAt(apiUrl: string, email: string, password: string): Promise<SignIn> {
  const credentials = { email: email.trim(), password }
  const signIn = signInOf(await post(`${apiUrl}/auth/login`, credentials))
  if (!signIn) throw new Error('The response contains no access token')
  return signIn
}

export const registerAt = (apiUrl: string, account: Record<string, string | undefined>) =>
  post(`${apiUrl}/auth/register`, account)

/** Null when the answer signs nobody in. */
export function signInOf(answer: Answer): SignIn | null {
  const accessToken = text(answer.accessToken) ?? text(answer.token)
  return accessToken
    ? { accessToken, refreshToken: text(answer.refreshToken), user: userOf(answer.user) }
    : null
}

export async function renewedToken(apiUrl: string, refreshToken: string): Promise<string> {
  const url = `${apiUrl}/auth/refresh`
  const answer = await post(url, { refreshToken }, { 'X-Skip-Interceptor': 'true' })
  const token = text(answer.accessToken)
  // No token is as good as a refusal: asking again would bring no other answer.
  if (!token) throw new ApiError('The response contains no access token', 401, answer)
  return token
}

/** The person that a token stands for. */
export async function personAt(url: string, token: string): Promise<User> {
  const person = userOf(await get(url, token))
  if (!person) throw new Error('The response contains no user')
  return person
}

export async function signInToCloudAt(
  cloudApiUrl: string,
  username: string,
  password: string,
): Promise<Tokens> {
  const credentials = { grant_type: 'password', username, password }
  const answer = await post(`${cloudApiUrl}/oauth2/token`, credentials)
  const accessToken = text(answer.access_token) ?? text(answer.accessToken) ?? text(answer.token)
  if (!accessToken) throw new Error('Cloud login failed')
  return { accessToken, refreshToken: text(answer.refresh_token) ?? text(answer.refreshToken) }
}

export const cloudPersonAt = (cloudApiUrl: string, token: string): Promise<CloudUser> =>
  get(`${cloudApiUrl}/oauth2/userinfo`, token)

/** What to tell a person about a failed request: the answer's own words, where it has any. */
export function failureText(error: unknown, fallback: string): string {
  const answer = (error instanceof ApiError ? error.data : null) as Answer | null
  if (Array.isArray(answer?.error)) {
    const messages = answer.error.map((item: { message?: unknown } | null) => text(item?.message))
    return messages.filter(Boolean).join(', ') || fallback
  }
  return (
    text(answer?.error) ??
    text(answer?.message) ??
    (error instanceof Error && !answer ? text(error.message) : null) ??
    fallback
  )
}

/**
 * Whether the hub or the cloud service itself has refused, which asking again wouldn't change. They
 * say so in JSON: HTML and empty answers come from a router or proxy on the way.
 */
export const isTurnedAway = (error: unknown): error is ApiError =>
  error instanceof ApiError &&
  typeof error.data === 'object' &&
  error.data !== null &&
  error.status < 500 &&
  ![408, 429].includes(error.status)

/** What a sign-in ends with that could not be confirmed. */
export function endReason(error: unknown): EndReason {
  if (!isTurnedAway(error)) return HOME_AWAY
  const words = error.status === 401 ? '' : failureText(error, '')
  return words ? { words } : 'auth.sessionExpired'
}

/** Whether a request with a token was answered, be it with a refusal. */
export const answersFor = (request: Promise<unknown>): Promise<boolean> =>
  request.then(() => true, isTurnedAway)

/** Logs the words of a failure, never the failed request: it holds a password. */
export function failed(what: string, error: unknown): { success: false; error: string } {
  const text = failureText(error, what)
  console.error(`${what}:`, text)
  return { success: false, error: text }
}

const get = (url: string, token: string) =>
  send(url, { headers: { Authorization: `Bearer ${token}` } })

function post(url: string, body: object, headers: Record<string, string> = {}): Promise<Answer> {
  return send(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
  })
}

/** Plain HTTP that doesn't wait for longer than that. */
export function fetchWithin(ms: number, url: string, options: RequestInit): Promise<Response> {
  const signal = AbortSignal.timeout(ms)
  return httpFetch(url, { ...options, signal }).catch((error: unknown) => {
    throw signal.aborted ? new Error("The hub isn't responding") : error
  })
}

async function send(url: string, options: RequestInit): Promise<Answer> {
  const response = await fetchWithin(PATIENCE_MS, url, options)
  const answer = await parseJsonResponse(response)
  if (!response.ok) {
    throw new ApiError(
      `API error: ${response.status} ${response.statusText}`,
      response.status,
      answer,
    )
  }
  return typeof answer === 'object' && answer !== null ? (answer as Answer) : {}
}

const text = (value: unknown): string | null => (typeof value === 'string' && value ? value : null)

function userOf(value: unknown): User | null {
  const user = value as Partial<User> | null | undefined
  return user?.id ? ({ ...user, id: String(user.id) } as User) : null
}

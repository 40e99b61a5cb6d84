import type { Context } from 'hono'
import type { User, UserRole } from '@/core/user'

export interface HubEnv {
  Variables: { user: User | null; panelId: string | null }
}

export type RequestContext = Context<HubEnv>

/**
 * Returns the address at which a server listens. `undefined` also lets other devices in the network
 * connect, while `127.0.0.1` only lets this computer connect.
 */
export const listenAddress = (forNetwork?: boolean) => (forNetwork ? undefined : '127.0.0.1')

/**
 * Origins whose pages may read responses (CORS): clients on another port of this computer, and the
 * native phone and desktop apps.
 */
export const allowedOrigins = /^[\w-]+:\/\/(localhost|127\.0\.0\.1)(:\d+)?$/

/** Returns the host name to which the client sent its request. */
export const hostOf = ({ req }: Pick<RequestContext, 'req'>) => new URL(req.url).hostname

/** Refuses a request: the response has this status, and the message as `{error}`. */
export class HubError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/**
 * Returns the JSON object that a request contains. If there is none, the request is refused with
 * 400.
 */
export async function bodyOf(call: RequestContext): Promise<Record<string, unknown>> {
  const body: unknown = await call.req.json().catch(() => null)
  if (typeof body !== 'object' || body === null || Array.isArray(body)) {
    throw new HubError(400, 'A JSON object is expected')
  }
  return body as Record<string, unknown>
}

/** Returns a text field that isn't empty, or refuses the request with 400. */
export function textOf(body: Record<string, unknown>, name: string): string {
  const value = body[name]
  if (typeof value !== 'string' || !value.trim()) throw new HubError(400, `${name} is required`)
  return value
}

/** Returns a number field that is within these limits, or refuses the request with 400. */
export function numberIn(
  body: Record<string, unknown>,
  name: string,
  min: number,
  max: number,
): number {
  const value = body[name]
  if (typeof value !== 'number' || !(value >= min && value <= max)) {
    throw new HubError(400, `${name} must be a number from ${min} to ${max}`)
  }
  return value
}

const PICTURE_BYTES = 5 * 1024 * 1024

/**
 * Returns the picture that a form contains as `image`. Other types of files and large pictures are
 * refused.
 */
export async function uploadedPicture(call: RequestContext): Promise<File> {
  const { image } = await call.req.parseBody()
  if (!(image instanceof File)) throw new HubError(400, 'image is required')
  if (!/^image\/(png|jpeg|webp)$/.test(image.type)) {
    throw new HubError(415, 'The picture must be PNG, JPEG or WebP')
  }
  if (image.size > PICTURE_BYTES) throw new HubError(413, 'This picture is too large')
  return image
}

/** Returns a field that is true or false, or refuses the request with 400. */
export function flagOf(body: Record<string, unknown>, name: string): boolean {
  const value = body[name]
  if (typeof value !== 'boolean') throw new HubError(400, `${name} must be true or false`)
  return value
}

/** Returns the record with this id, or refuses the request with 404. */
export function find<T extends { id: string }>(list: T[], id: string, kind: string): T {
  const record = list.find((item) => item.id === id)
  if (!record) throw new HubError(404, `${kind} not found`)
  return record
}

/**
 * Returns the signed-in user, or refuses the request with 403 if their role isn't one of these.
 * Administrators are always allowed.
 */
export function allow(call: RequestContext, ...roles: UserRole[]): User {
  const user = call.get('user')
  if (!user || (user.role !== 'admin' && !roles.includes(user.role))) {
    throw new HubError(403, 'You are not allowed to do this')
  }
  return user
}

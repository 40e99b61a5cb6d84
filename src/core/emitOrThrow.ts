import { isCloudMode } from './runtimeConfig'
import { useSocketStore } from './useSocketStore'

/** The message for something that doesn't work away from home, because the relay can't carry it. */
export const ONLY_AT_HOME = 'This only works while you are at home'

/**
 * Sends an event that must arrive now or not at all, such as the one that accepts a call. Throws if
 * there is no connection.
 */
export function emitOrThrow(event: string, ...payload: unknown[]): void {
  if (useSocketStore().emit(event, ...payload)) return
  throw new Error(isCloudMode() ? ONLY_AT_HOME : 'There is no connection to the hub')
}

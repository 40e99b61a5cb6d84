import { isCloudMode } from './runtimeConfig'
import { useSocketStore } from './useSocketStore'

/** What people read where a relay doesn't carry what they ask for. */
export const ONLY_AT_HOME = 'This only works while you are at home'

/** Sends what is of no use later, or raises why it can't be sent. */
export function sendNow(event: string, ...payload: unknown[]): void {
  if (useSocketStore().emit(event, ...payload)) return
  throw new Error(isCloudMode() ? ONLY_AT_HOME : 'There is no connection to the hub')
}

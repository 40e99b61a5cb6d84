import { isCloudMode } from '@/core/runtimeConfig'
import { useSocketStore } from '@/core/useSocketStore'

/** Sends what is of no use later, or raises why it can't be sent. */
export function sendNow(event: string, ...payload: unknown[]): void {
  if (useSocketStore().emit(event, ...payload)) return
  throw new Error(
    isCloudMode() ? 'This only works while you are at home' : 'There is no connection to the hub',
  )
}

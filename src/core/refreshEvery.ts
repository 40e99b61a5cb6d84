import { useIntervalFn } from '@vueuse/core'
import { onHubConnect } from './hubEvents'

/**
 * Calls `read` every `everyMs`, until the component or store that has called `refreshEvery` is
 * gone. Use it for values without a live event, which have to be polled. The timer stands still
 * while the device sleeps, so `read` is also called after a reconnect if the last call is longer
 * ago than `everyMs`.
 */
export function refreshEvery(read: () => void, everyMs: number) {
  let readAt = Date.now()
  const readAgain = () => {
    readAt = Date.now()
    read()
  }
  useIntervalFn(readAgain, everyMs)
  onHubConnect(() => {
    if (Date.now() - readAt >= everyMs) readAgain()
  })
}

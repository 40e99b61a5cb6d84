import { useIntervalFn } from '@vueuse/core'
import { onHubConnect } from './hubEvents'

/**
 * For what is told as of now and no event brings: reads it again this often, as long as the caller
 * lives. While a device sleeps, that timer does, too; when it wakes, it first notices that it was cut
 * off.
 */
export function staysRecent(read: () => void, everyMs: number) {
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

import { getRuntimeConfig } from './runtimeConfig'

/**
 * The full address of a file that the hub names; null when it is none, but a script, say. Where
 * nothing else is said, it is read as the page would.
 */
export function fileAddress(address: unknown, base: string | URL = window.location.href) {
  if (typeof address !== 'string' || !address) return null
  try {
    const url = new URL(address, base)
    return /^(https?|blob):$/.test(url.protocol) ? url : null
  } catch {
    return null
  }
}

/** The same for what lies on the hub, which serves no shell its page. */
export const hubAddress = (address: unknown) =>
  fileAddress(address, new URL(getRuntimeConfig().apiUrl, window.location.href))

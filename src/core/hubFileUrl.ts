import { getRuntimeConfig } from './runtimeConfig'

/**
 * Returns the base address of the hub's API. In the phone and desktop apps it differs from the
 * page's address.
 */
export const apiBaseUrl = () => new URL(getRuntimeConfig().apiUrl, window.location.href)

/**
 * Returns the full address of a file that the hub names. Returns null for all but HTTP addresses,
 * because an address that begins with `javascript:` would run a script.
 */
export function hubFileUrl(address: unknown): URL | null {
  if (typeof address !== 'string' || !address) return null
  try {
    const url = new URL(address, apiBaseUrl())
    return /^https?:$/.test(url.protocol) ? url : null
  } catch {
    return null
  }
}

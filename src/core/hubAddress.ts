import { getRuntimeConfig } from './runtimeConfig'

/** The full address of a file that the hub names; null when it is none of the web's. */
export function hubAddress(address: unknown): URL | null {
  if (typeof address !== 'string' || !address) return null
  try {
    const hub = new URL(getRuntimeConfig().apiUrl, window.location.href)
    const url = new URL(address, hub)
    return /^https?:$/.test(url.protocol) ? url : null
  } catch {
    return null
  }
}

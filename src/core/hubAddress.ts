import { getRuntimeConfig } from './runtimeConfig'

/** Where the hub's calls are. The phone and desktop shells don't get their page from there. */
export const apiAddress = () => new URL(getRuntimeConfig().apiUrl, window.location.href)

/** The full address of a file that the hub names; null when it is none, but a script, say. */
export function hubAddress(address: unknown): URL | null {
  if (typeof address !== 'string' || !address) return null
  try {
    const url = new URL(address, apiAddress())
    return /^https?:$/.test(url.protocol) ? url : null
  } catch {
    return null
  }
}

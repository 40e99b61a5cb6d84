import type { AnnouncedHub } from './shells'

const TIMEOUT_MS = 3_000

/**
 * Loads the information that a hub gives without a sign-in, such as its name and id. Returns null
 * if no hub responds.
 */
export async function fetchHubInfo(
  apiUrl: string,
  timeoutMs = TIMEOUT_MS,
): Promise<Partial<AnnouncedHub> | null> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), timeoutMs)
  try {
    const response = await fetch(`${apiUrl}/info`, { signal: abort.signal })
    return response.ok ? await response.json() : null
  } catch {
    return null
  } finally {
    clearTimeout(timer)
  }
}

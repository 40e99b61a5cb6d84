const PATIENCE_MS = 3_000

/** What a hub tells everybody of itself; null where none answers. */
export const hubInfoAt = (apiUrl: string): Promise<{ hubId?: unknown } | null> =>
  fetch(`${apiUrl}/info`, { signal: AbortSignal.timeout(PATIENCE_MS) })
    .then((response) => (response.ok ? response.json() : null))
    .catch(() => null)

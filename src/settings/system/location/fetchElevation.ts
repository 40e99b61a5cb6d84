import { publicServices } from '@/core/publicServices'
import type { Point } from '@/organiser/map/SlippyMap.vue'

const TIMEOUT_MS = 8_000

/** Returns a point's elevation above sea level in metres, or 0 if it can't be found. */
export async function fetchElevation({ latitude, longitude }: Point): Promise<number> {
  try {
    const response = await fetch(
      `${publicServices.elevation}/api/v1/lookup?locations=${latitude},${longitude}`,
      { signal: AbortSignal.timeout(TIMEOUT_MS) },
    )
    if (!response.ok) throw new Error('Failed to fetch elevation data')
    const { results } = (await response.json()) as { results?: { elevation: number }[] }
    return Math.round(results?.[0]?.elevation ?? 0)
  } catch (error) {
    console.error('Failed to fetch elevation:', error)
    return 0
  }
}

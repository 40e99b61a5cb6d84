/** In degrees: `altitude` above the horizon, `azimuth` from north. */
interface Position {
  altitude: number
  azimuth: number
}

/** Sun and moon over the home, as the hub has worked them out. Times are ISO 8601. */
export interface SolarSnapshot {
  calculatedAt: string
  sun: {
    position: Partial<Position> & { isDay: boolean }
    times: { sunrise?: string | null; sunset?: string | null; solarNoon?: string | null }
  }
  moon: {
    position?: Position
    illumination: {
      /** How much of the disc is lit, from 0 to 1. */
      fraction: number
      /** 0 is new moon, 0.25 first quarter, 0.5 full moon, 0.75 last quarter. */
      phase: number
      phaseName: string
    }
    times: {
      rise?: string | null
      set?: string | null
      /** The moon is above the horizon all day (`alwaysUp`), or below it all day (`alwaysDown`). */
      alwaysUp?: boolean
      alwaysDown?: boolean
    }
  }
}

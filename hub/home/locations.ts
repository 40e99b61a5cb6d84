import type { PresenceZone } from '@/organiser/map/types'

/* The household's zones on the map, and the routes on which users move between them. */

export type Coordinates = [latitude: number, longitude: number]

export const home: Coordinates = [46.0569, 14.5058]
const school: Coordinates = [46.0497, 14.4969]
const office: Coordinates = [46.0634, 14.5177]

const zone = (id: string, name: string, at: Coordinates, radiusMeters: number): PresenceZone => ({
  id,
  name,
  latitude: at[0],
  longitude: at[1],
  radiusMeters,
  isGlobal: true,
})

export const zonesOfHome = (): PresenceZone[] => [
  zone('home', 'Home', home, 150),
  zone('school', 'School', school, 200),
  zone('office', 'Office', office, 250),
]

/** The zone that each user is in now, and the zone that they were in before, by user id. */
export const recentZones: Record<string, [string, string]> = {
  anna: ['Home', 'Office'],
  'ana-maria': ['Office', 'Home'],
  jonas: ['School', 'Home'],
}

/**
 * The route on which each user moves back and forth, by user id. Users without a route share no
 * location.
 */
export const walkingRoutes: Record<string, Coordinates[]> = {
  anna: [[46.0565, 14.5071]],
  'ana-maria': [office, [46.0612, 14.5139], [46.0598, 14.5081], home],
  jonas: [school, [46.0512, 14.5022], [46.0543, 14.5031], home],
}

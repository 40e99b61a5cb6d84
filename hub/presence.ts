/*
 * Keeps phones, zones and zone events in memory and serves them to the app. New positions come
 * from the location route or from the simulated walk, and both go through `movePhone`, which
 * stores the place, announces it and compares it with the zones to find arrivals and departures.
 * The routes share the same arrays and change them in place, so a new zone or phone counts from
 * the next position on. `home.zoneOf` gives other code the name of the zone a user is in.
 */
import { randomUUID } from 'node:crypto'
import type {
  LocationUpdate,
  PresenceEvent,
  PresenceZone,
  UserLocation,
} from '@/organiser/map/types'
import { recentZones, walkingRoutes, zonesOfHome, type Coordinates } from './home/locations'
import type { Hub } from './hub'
import {
  allow,
  bodyOf,
  find,
  flagOf,
  HubError,
  numberIn,
  textOf,
  type RequestContext,
} from './http'

interface Phone {
  id: string
  userId: string
  platform: string
  deviceName: string
  lastSeen: string
  /**
   * Missing until the phone has reported a position. Such a phone is still listed, but it never
   * decides where its user is.
   */
  place?: Pick<LocationUpdate, 'latitude' | 'longitude' | 'accuracy'>
}

/** A zone that isn't global belongs to the user who created it. */
type StoredZone = PresenceZone & { ownerId?: string }
type StoredEvent = PresenceEvent & { userId: string }

const MINUTE = 60_000
const STEP_MS = 2000
/**
 * At 2000 ms a step, 12 steps make 24 seconds from one spot of a route to the next.
 */
const STEPS_BETWEEN_SPOTS = 12
const MAX_EVENTS = 500

/**
 * Tracks users' phones and locations, and records when a user enters or leaves a zone on the map.
 */
export function presence({ api, home, emit, every, simulateActivity }: Hub) {
  const phones = samplePhones()
  const zones: StoredZone[] = zonesOfHome()
  const events: StoredEvent[] = sampleEvents()

  api.get('/users/:id/devices', (call) => {
    const userId = requestedUserId(call)
    return call.json(phones.filter((phone) => phone.userId === userId).map(withoutPlace))
  })
  api.delete('/users/:id/devices/:deviceId', (call) => {
    const userId = requestedUserId(call)
    const userPhones = phones.filter((phone) => phone.userId === userId)
    // The search covers only the phones of this user, but the index must come from the full list,
    // because that is the one being cut. A deleted phone that reports again is added as a new one.
    phones.splice(phones.indexOf(find(userPhones, call.req.param('deviceId'), 'Device')), 1)
    return call.json({ success: true })
  })

  api.get('/presence/locations', (call) =>
    call.json(home.users.map(({ id, username, name }) => locationOf(id, username, name))),
  )
  api.post('/presence/location', async (call) => {
    const user = call.get('user')
    if (!user) throw new HubError(403, 'Only people have a place')
    const body = await bodyOf(call)
    const id = textOf(body, 'deviceId')
    const place = {
      latitude: numberIn(body, 'latitude', -90, 90),
      longitude: numberIn(body, 'longitude', -180, 180),
      accuracy: numberIn(body, 'accuracy', 0, Infinity),
    }
    // Both ids must match: if another user reports the same device id, that makes a second phone
    // instead of moving the first.
    let phone = phones.find((item) => item.id === id && item.userId === user.id)
    if (!phone) {
      const deviceName = `${user.name}’s Phone`
      // The empty `lastSeen` is replaced at once by `movePhone`.
      phone = { id, userId: user.id, platform: 'phone', deviceName, lastSeen: '' }
      phones.push(phone)
    }
    movePhone(phone, place)
    return call.json({ success: true })
  })
  api.post('/presence/find-device', async (call) => {
    allow(call, 'resident')
    emit('device:find-request', { deviceId: textOf(await bodyOf(call), 'deviceId') })
    return call.json({ success: true })
  })

  api.get('/presence/history', (call) => {
    // Without a user id in the query, callers get their own events. A limit that is missing, 0 or
    // not a number becomes 50.
    const { userId = call.get('user')?.id, limit } = call.req.query()
    const userEvents = events.filter((event) => event.userId === userId)
    return call.json(userEvents.slice(0, Number(limit) || 50))
  })

  const zonesFor = (call: RequestContext) =>
    zones.filter(({ isGlobal, ownerId }) => isGlobal || ownerId === call.get('user')?.id)
  // Shared by creating and changing a zone, so that both accept the same range, from 50 m to 50
  // km.
  const radiusOf = (body: Record<string, unknown>) => numberIn(body, 'radiusMeters', 50, 50_000)
  api.get('/presence/zones', (call) => call.json(zonesFor(call)))
  api.post('/presence/zones', async (call) => {
    const { id: ownerId } = allow(call, 'resident')
    const body = await bodyOf(call)
    const zone: StoredZone = {
      id: randomUUID(),
      name: textOf(body, 'name').trim(),
      latitude: numberIn(body, 'latitude', -90, 90),
      longitude: numberIn(body, 'longitude', -180, 180),
      radiusMeters: radiusOf(body),
      isGlobal: flagOf(body, 'isGlobal'),
      ownerId,
    }
    zones.push(zone)
    return call.json(zone, 201)
  })
  api.put('/presence/zones/:id', async (call) => {
    allow(call, 'resident')
    // Searching only the caller's visible zones keeps the private zones of others out of reach.
    const zone = find(zonesFor(call), call.req.param('id'), 'Zone')
    const body = await bodyOf(call)
    // The centre, the owner and `isGlobal` stay as they were. Both new values are read before the
    // assignment, so if one of them throws, the zone is unchanged.
    Object.assign(zone, { name: textOf(body, 'name').trim(), radiusMeters: radiusOf(body) })
    return call.json(zone)
  })
  api.delete('/presence/zones/:id', (call) => {
    allow(call, 'resident')
    zones.splice(zones.indexOf(find(zonesFor(call), call.req.param('id'), 'Zone')), 1)
    return call.json({ success: true })
  })

  // ISO timestamps in UTC sort as text in order of time, so the newest comes first. `filter` makes
  // a new array, so sorting leaves the order of `phones` alone.
  const latestPhoneOf = (userId: string) =>
    phones
      .filter((phone) => phone.userId === userId && phone.place)
      .sort((one, other) => other.lastSeen.localeCompare(one.lastSeen))[0]

  // Only global zones count here. Where several overlap, the first in the list wins; a user
  // without a known place gets undefined.
  home.zoneOf = (userId) => {
    const place = latestPhoneOf(userId)?.place
    return place && zones.find((zone) => zone.isGlobal && isWithin(zone, place))?.name
  }

  function locationOf(userId: string, username: string, fullName: string) {
    const userPhones = phones.filter((phone) => phone.userId === userId)
    const latestPhone = latestPhoneOf(userId)
    return {
      userId,
      username,
      fullName,
      latitude: latestPhone?.place?.latitude ?? null,
      longitude: latestPhone?.place?.longitude ?? null,
      accuracy: latestPhone?.place?.accuracy ?? null,
      lastUpdate: latestPhone?.lastSeen ?? null,
      devices: userPhones.map(({ id, deviceName, place, lastSeen }) => ({
        id,
        deviceName,
        latitude: place?.latitude ?? null,
        longitude: place?.longitude ?? null,
        locationAccuracy: place?.accuracy ?? null,
        lastLocationUpdate: place ? lastSeen : null,
      })),
    } satisfies Record<keyof UserLocation, unknown>
  }

  function movePhone(phone: Phone, place: NonNullable<Phone['place']>) {
    const { id: deviceId, userId } = phone
    // Must be read before the assignment below replaces it, or no zone would ever seem to be
    // entered or left.
    const previousPlace = phone.place
    const timestamp = new Date().toISOString()
    Object.assign(phone, { place, lastSeen: timestamp })
    emit('location:update', { userId, deviceId, ...place, timestamp } satisfies LocationUpdate)
    for (const zone of zones) {
      const isInside = isWithin(zone, place)
      // Skips zones where nothing changed. A phone without a previous place counts as outside, so
      // a first position inside a zone is an arrival, while one outside records nothing.
      if (isInside === (previousPlace !== undefined && isWithin(zone, previousPlace))) continue
      const eventType = isInside ? 'arrived' : 'left'
      // The event holds its own copy of the zone's name, so history keeps the old name after a
      // zone is renamed or deleted.
      const event = { id: randomUUID(), userId, eventType, zone: { name: zone.name }, timestamp }
      events.unshift(event)
      // New events go to the front, so shortening the array drops those at the end. `Math.min`
      // keeps a shorter list from being stretched with empty slots.
      events.length = Math.min(events.length, MAX_EVENTS)
      emit('presence:zone-event', event)
    }
  }

  function samplePhones(): Phone[] {
    const models = [
      ['ios', 'iPhone', 3],
      ['android', 'Living Room Tablet', 26 * 60],
    ] as const
    return home.users.slice(0, 4).flatMap((user, person) =>
      models.slice(0, person === 0 ? 2 : 1).map(([platform, name, minutes], index) => {
        // Only a user's first phone gets a place, the start of the route. Without a route,
        // spreading the falsy value below adds nothing.
        const start = index === 0 && walkingRoutes[user.id]?.[0]
        return {
          id: `phone-${user.id}-${index + 1}`,
          userId: user.id,
          platform,
          deviceName: index === 0 ? `${user.name.split(' ')[0]}’s ${name}` : name,
          lastSeen: new Date(Date.now() - (minutes + person * 50) * MINUTE).toISOString(),
          ...(start && { place: placeAt(start) }),
        }
      }),
    )
  }

  /** Sample events of the last days: each user arrives and leaves by turns. */
  function sampleEvents(): StoredEvent[] {
    // Index 0 is the newest event, so the story reads backwards: index 2 arrives at name 1, index
    // 1 leaves name 1, and index 0 arrives at name 0. Rounding up gives each arrival and the
    // departure after it the same zone.
    return Object.entries(recentZones).flatMap(([userId, names]) =>
      Array.from({ length: 14 }, (_, index) => ({
        id: `${userId}-${index}`,
        userId,
        eventType: index % 2 === 0 ? 'arrived' : 'left',
        zone: { name: names[Math.ceil(index / 2) % 2] },
        timestamp: new Date(Date.now() - (50 + index * 400) * MINUTE).toISOString(),
      })),
    )
  }

  let step = 0
  function moveUsers() {
    step++
    for (const [userId, route] of Object.entries(walkingRoutes)) {
      const phone = phones.find((item) => item.userId === userId)
      // A route needs two spots, because `positionOn` would otherwise take a remainder by zero.
      if (phone && route.length > 1) movePhone(phone, placeAt(positionOn(route, step)))
    }
  }
  if (simulateActivity) every(STEP_MS, moveUsers)
}

const placeAt = ([latitude, longitude]: Coordinates) => ({ latitude, longitude, accuracy: 12 })

/** Returns the position after this many steps on a route, which is walked back and forth. */
function positionOn(route: Coordinates[], step: number): Coordinates {
  const length = route.length - 1
  // For 3 spots, `length` is 2 and a round trip is 4. At step 30, `walked` is 2.5, so `at` is 4 -
  // 2.5 = 1.5: halfway between the last spot and the middle one, on the way back.
  const walked = (step / STEPS_BETWEEN_SPOTS) % (2 * length)
  const at = walked > length ? 2 * length - walked : walked
  const from = route[Math.floor(at)]!
  const to = route[Math.ceil(at)]!
  const part = at % 1
  return [from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part]
}

const METRES_A_DEGREE = 111_320

function isWithin(zone: PresenceZone, place: { latitude: number; longitude: number }): boolean {
  const north = (place.latitude - zone.latitude) * METRES_A_DEGREE
  // Degrees of longitude get narrower away from the equator. At latitude 60 the factor is 0.5, so
  // 0.001 degrees are about 111 m to the north but 56 m to the east.
  const narrowing = Math.cos((zone.latitude * Math.PI) / 180)
  const east = (place.longitude - zone.longitude) * METRES_A_DEGREE * narrowing
  return Math.hypot(north, east) <= zone.radiusMeters
}

const withoutPlace = ({ place: _, userId: __, ...phone }: Phone) => phone

/** Returns the user id in the path. Only administrators may use the id of another user. */
function requestedUserId(call: RequestContext): string {
  const id = call.req.param('id') ?? ''
  if (call.get('user')?.id !== id) allow(call)
  return id
}

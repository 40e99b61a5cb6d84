/*
 * Creates the basic records that a home starts with. Small helper functions fill in the fields
 * that records of a kind have in common, and the exported functions list the actual entries.
 * Records refer to each other by plain id, such as a room to its area or a scene to its room, and
 * nothing here checks that the target exists. Each call builds new objects, so homes created one
 * after another don't share records.
 */
import { randomBytes } from 'node:crypto'
import type { Account, SentArea, SentIntegration, SentRoom, SentScene } from './home'
import { timestamps } from './valueBuilders'
import { actionCountOf } from './scenes'

/* The users, areas, rooms, scenes and integrations of the home. */

const person = (id: string, name: string, role: Account['role']): Account => ({
  id,
  username: id,
  name,
  email: `${id}@home.example`,
  role,
  password: 'sunflower',
  createdAt: timestamps.createdAt,
})

/**
 * The id doubles as the username. Other files refer to these ids, such as the owners of shopping
 * lists and the portraits in `things.ts`.
 */
export const accounts = (): Account[] => [
  person('anna', 'Anna Novak', 'admin'),
  person('ana-maria', 'Ana Maria Novak', 'resident'),
  person('jonas', 'Jonas Weber', 'guest'),
  person('milena', 'Milena Horvat', 'service'),
  person('tomaz', 'Tomaž Kranjc', 'installer'),
]

/**
 * Without a parent, an area is at the top level.
 */
const area = (id: string, areaName: string, icon: string, parentAreaId: string | null = null) => ({
  id,
  areaName,
  icon,
  parentAreaId,
  ...timestamps,
})

/**
 * The position in the list becomes `sortOrder`, counted from 1, so moving a line changes the order
 * of the areas.
 */
export const areas = (): SentArea[] =>
  [
    area('ground-floor', 'Ground Floor', 'cottage'),
    area('upper-floor', 'Upper Floor', 'stairs'),
    area('attic', 'Attic', 'roofing'),
    area('garden', 'Garden', 'yard'),
    area('pool-area', 'Pool', 'pool', 'garden'),
  ].map((item, index) => ({ ...item, sortOrder: index + 1 }))

/**
 * Both picture addresses contain the room's id, so it should be one that `drawRoom` knows.
 */
const room = (
  id: string,
  roomName: string,
  areaId: string | null,
  floorNumber: number,
  icon: string,
) => ({
  id,
  roomName,
  areaId,
  floorNumber,
  icon,
  thumbnailUrl: `/api/pictures/rooms/${id}`,
  coverImageUrl: `/api/pictures/rooms/${id}`,
  ...timestamps,
})

/**
 * Names can differ from ids: `front-garden` is called "Driveway". `sortOrder` runs through the
 * whole home instead of starting again in each area, so the studio gets 11.
 */
export const rooms = (): SentRoom[] =>
  [
    room('living-room', 'Living Room', 'ground-floor', 0, 'chair'),
    room('kitchen', 'Kitchen', 'ground-floor', 0, 'countertops'),
    room('dining-room', 'Dining Room', 'ground-floor', 0, 'table_restaurant'),
    room('hall', 'Hall', 'ground-floor', 0, 'door_front'),
    room('utility-room', 'Utility Room', 'ground-floor', 0, 'local_laundry_service'),
    room('garage', 'Garage', 'ground-floor', 0, 'garage_home'),
    room('bedroom', 'Bedroom', 'upper-floor', 1, 'bed'),
    room('nursery', "Mia's Room", 'upper-floor', 1, 'crib'),
    room('bathroom', 'Bathroom', 'upper-floor', 1, 'bathtub'),
    room('landing', 'Landing', 'upper-floor', 1, 'stairs'),
    room('studio', 'Studio', 'attic', 2, 'desk'),
    room('guest-room', 'Guest Room', 'attic', 2, 'single_bed'),
    room('front-garden', 'Driveway', 'garden', 0, 'fence'),
    room('terrace', 'Terrace', 'garden', 0, 'deck'),
    room('lawn', 'Lawn', 'garden', 0, 'grass'),
    room('pool', 'Poolside', 'pool-area', 0, 'pool'),
  ].map((item, index) => ({ ...item, sortOrder: index + 1 }))

/**
 * The picture is that of the scene's own room unless another is given. Passing null differs from
 * leaving the argument out, because a default only replaces undefined: "Bedtime Story" belongs to
 * the nursery but gets no thumbnail. "Good Morning" has no room and still shows the kitchen.
 */
const scene = (
  id: string,
  sceneName: string,
  roomId: string | null,
  icon: string,
  category: string,
  pictureRoomId = roomId,
) => ({
  id,
  sceneName,
  roomId,
  icon,
  category,
  actionCount: actionCountOf(id),
  enabled: true,
  thumbnailUrl: pictureRoomId && `/api/pictures/rooms/${pictureRoomId}`,
  ...timestamps,
})

export const scenes = (): SentScene[] => [
  scene('good-morning', 'Good Morning', null, 'wb_sunny', 'House', 'kitchen'),
  scene('leaving', 'Leaving Home', null, 'directions_walk', 'House'),
  scene('coming-home', 'Coming Home', null, 'home', 'House'),
  scene('good-night', 'Good Night', null, 'bedtime', 'House', 'bedroom'),
  scene('movie-night', 'Movie Night', 'living-room', 'movie', 'Living'),
  scene('reading', 'Reading', 'living-room', 'menu_book', 'Living'),
  scene('cooking', 'Cooking', 'kitchen', 'skillet', 'Living'),
  scene('dinner', 'Dinner for Six', 'dining-room', 'restaurant', 'Living'),
  scene('bedtime-story', 'Bedtime Story', 'nursery', 'auto_stories', 'Children', null),
  scene('garden-party', 'Garden Party', 'terrace', 'celebration', 'Garden', null),
]

/** Returns a new random secret at each start, so that the source code contains none. */
const randomSecret = () => randomBytes(16).toString('hex')

/**
 * `connected` comes after `config`, so an integration that starts offline has to pass its settings
 * too, as the boiler does.
 */
const integration = (
  id: string,
  integrationName: string,
  integrationType: string,
  config: Record<string, unknown> = {},
  connected = true,
) => ({
  id,
  integrationName,
  integrationType,
  config,
  connected,
  enabled: true,
  lastConnectedAt: new Date().toISOString(),
  ...timestamps,
})

/**
 * Each call makes new random keys, so `home.ts` calls this once and hands the same array to the
 * buses and the home. Devices name their integration by these ids, for example `knx` in
 * `garden.ts`.
 */
export const integrations = (): SentIntegration[] => [
  integration('knx', 'House Wiring', 'knx', {
    address: '192.168.1.20',
    port: 3671,
    physicalAddress: '1.1.1',
    forceTunneling: true,
    loglevel: 'info',
    proxyHost: 'linden-house.example',
    proxyPort: 3672,
  }),
  integration('matter', 'Matter', 'matter'),
  integration('zigbee', 'Zigbee', 'zigbee', {
    serialPort: '/dev/ttyUSB0',
    adapter: 'ezsp',
    panId: 6754,
    channel: 15,
    networkKey: randomSecret(),
  }),
  integration('zwave', 'Z-Wave', 'zwave', {
    serialPort: '/dev/ttyACM0',
    rfRegion: 'Europe',
    s0LegacyKey: randomSecret(),
    s2UnauthenticatedKey: randomSecret(),
    s2AuthenticatedKey: randomSecret(),
    s2AccessControlKey: randomSecret(),
  }),
  integration('homeassistant', 'Workshop Server', 'homeassistant', {
    installType: 'network',
    url: 'http://workshop.home.arpa:8123',
    accessToken: randomSecret(),
    verifySsl: true,
  }),
  integration('modbus', 'Old Boiler', 'modbus', { address: '192.168.1.31', port: 502 }, false),
  integration('bacnet', 'Ventilation', 'bacnet', { address: '192.168.1.32', port: 47808 }),
  integration('cameras', 'Cameras', 'cameras'),
  integration('media', 'Media', 'media_player', { spotifyClientId: 'linden-house' }),
  integration('matter-bridge', 'Matter Bridge', 'matter_bridge'),
]

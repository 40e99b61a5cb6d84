/*
 * Answers the calls that a client makes to set up Home Assistant, without contacting a server. The
 * entities come from the data points stored for the integration. To create devices, an entity
 * passes through `deviceOf`, gets its links from `linkToEntity` and is handed to `addDevice`. The
 * state of the Docker container is a single object that all integrations share, and starting or
 * stopping it doesn't change whether an integration is connected.
 */
import type { HaEntity } from '@/devices/editor/references/datapoints'
import { isRecord } from '@/core/parseRecords'
import { linkToEntity } from '../home/buses/homeAssistant'
import { detector, light, switchDevice } from '../home/deviceBuilders'
import type { SentDevice } from '../home/home'
import { device, reading } from '../home/valueBuilders'
import type { Hub } from '../hub'
import { bodyOf, find, HubError, textOf, type RequestContext } from '../http'
import { integrationFor } from './integrationFor'
import { addDevice } from './newDevices'

/** Simulated durations of a search for entities, and of the download of a Docker image. */
const DISCOVERY_MS = 1200
const PULL_MS = 3000

/**
 * Each run of other characters becomes one underscore, so `Living Room` gives `living_room`.
 * Letters with accents count as other characters: `Büro` gives `b_ro`. Clients get these ids with
 * the entities and return them in `roomMapping`, so both places must use this function.
 */
const areaId = (name: string) => name.toLowerCase().replaceAll(/\W+/g, '_')

/**
 * Simulates the Home Assistant server of an integration, and the Docker container in which the hub
 * itself can run such a server.
 */
export function homeAssistant(hub: Hub) {
  const { api, home, emitPerUser, after } = hub
  const container = { exists: true, running: false, status: 'Exited (0) 3 days ago' }
  // Uses the timers of the hub, so that no wait outlasts it.
  const wait = (ms: number) => new Promise<void>((resolve) => after(ms, resolve))

  const integrationOf = (call: RequestContext) =>
    find(home.integrations, call.req.param('id') ?? '', 'Integration')

  // An integration without data points has an empty list, while an unknown one is refused with
  // 404.
  const entitiesOf = (call: RequestContext): HaEntity[] =>
    home.buses.datapoints.get(integrationOf(call).id)?.homeassistant ?? []

  // Returns copies, so the area ids appear only in responses and not in the stored entities.
  // Without an area name there is no area id either.
  const withAreaIds = (entities: HaEntity[]) =>
    entities.map((entity) => ({
      ...entity,
      haAreaId: entity.haAreaName && areaId(entity.haAreaName),
    }))

  api.get('/integrations/:id/ha/info', (call) => {
    if (!integrationOf(call).connected) throw new HubError(503, 'Home Assistant does not answer')
    return call.json({ location_name: 'Workshop', version: '2026.11.3' })
  })

  api.post('/integrations/:id/ha/test-connection', async (call) => {
    const body = await bodyOf(call)
    const url = textOf(body, 'url')
    // Only the beginning is checked: the protocol and at least one character of a host.
    if (!/^https?:\/\/[^/\s]+/.test(url)) throw new HubError(400, 'This is no address of a server')
    // Stands in for the refusal by the server, hence 502 and not 400: a token with 19 characters
    // is refused, one with 20 is accepted.
    if (textOf(body, 'accessToken').length < 20) {
      throw new HubError(502, 'Home Assistant refused the token')
    }
    return call.json({ message: 'Connected to Workshop (2026.11.3)' })
  })

  api.post('/integrations/:id/ha/reconnect', (call) => {
    const integration = integrationOf(call)
    if (!integration.enabled) throw new HubError(409, 'This integration is switched off')
    integration.connected = true
    emitPerUser('integration:updated', (user) => integrationFor(integration, user))
    return call.json({ success: true })
  })

  api.get('/integrations/:id/ha/entities', (call) => call.json(withAreaIds(entitiesOf(call))))
  api.post('/integrations/:id/ha/discover', async (call) => {
    // Reading the entities before the wait refuses an unknown integration at once.
    const entities = withAreaIds(entitiesOf(call))
    await wait(DISCOVERY_MS)
    return call.json({ entities })
  })

  api.post('/integrations/:id/ha/create-devices', async (call) => {
    const { id: integrationId } = integrationOf(call)
    const entities = entitiesOf(call)
    const { entityIds, roomMapping } = await bodyOf(call)
    if (!Array.isArray(entityIds)) throw new HubError(400, 'entityIds must be a list')
    const result = { created: [] as string[], skipped: [] as string[], errors: [] as object[] }
    // The entities are handled one by one, and one that can't be used doesn't stop the others: its
    // id goes to `errors`, while one that already has a device goes to `skipped`.
    for (const entityId of entityIds.map(String)) {
      const entity = entities.find((item) => item.entityId === entityId)
      const newDevice = entity && deviceOf(entity)
      if (!entity || !newDevice) {
        result.errors.push({ entityId, error: 'Nothing can be made of this entity' })
      } else if (home.devices.some((existingDevice) => isLinked(existingDevice, entity)))
        result.skipped.push(entityId)
      else {
        // Maps area ids to room ids, for example `living_room` to the id of a room. Without a
        // mapping, or for an area that isn't in it, the device gets no room.
        const rooms = isRecord(roomMapping) ? roomMapping : {}
        const roomId = rooms[areaId(entity.haAreaName ?? '')]
        // The values must be linked before the device is added, so that it is complete from the
        // start.
        for (const value of newDevice.values) linkToEntity(value, entity, 'state')
        const room = roomId ? find(home.rooms, String(roomId), 'Room') : null
        addDevice(hub, { ...newDevice, integrationId, roomId: room?.id ?? null })
        result.created.push(newDevice.id)
      }
    }
    return call.json(result)
  })

  api.get('/integrations/:id/ha/docker/status', (call) => {
    // Called only to refuse an unknown integration; the status is the same for all.
    integrationOf(call)
    return call.json({ ...container, image: 'home-assistant/home-assistant:stable' })
  })
  api.post('/integrations/:id/ha/docker/:action', async (call) => {
    integrationOf(call)
    switch (call.req.param('action')) {
      case 'start':
        Object.assign(container, { exists: true, running: true, status: 'Up 1 second' })
        return call.json({ message: 'Container started' })
      case 'stop':
        Object.assign(container, { running: false, status: 'Exited (0) 1 second ago' })
        return call.json({ message: 'Container stopped' })
      case 'update':
        // An update only takes time. It leaves the container as it was, running or not.
        await wait(PULL_MS)
        return call.json({ message: 'The image is up to date' })
      default:
        throw new HubError(404, 'There is no such call')
    }
  })
}

/**
 * Compares the `id` of the entity, not its `entityId`. One linked value is enough for the device
 * to count as existing.
 */
const isLinked = ({ values }: SentDevice, { id }: HaEntity) =>
  values.some(
    ({ statusReference }) => isRecord(statusReference) && statusReference.propertyId === id,
  )

/** Returns the device for an entity, or undefined if the hub has no device class for it. */
function deviceOf({ entityId, domain, friendlyName, state }: HaEntity): SentDevice | undefined {
  // Dots and other separators become hyphens but underscores stay: `light.desk_lamp` gives
  // `ha-light-desk_lamp`.
  const id = `ha-${entityId.replaceAll(/\W+/g, '-')}`
  const name = friendlyName ?? entityId
  // Any other state, such as `unavailable`, counts as off.
  const on = state === 'on'
  switch (domain) {
    case 'light':
      return light(id, name, on)
    case 'switch':
    case 'input_boolean':
      return switchDevice(id, name, 'power', on)
    case 'binary_sensor':
      return detector(id, name, null, on)
    case 'sensor':
      // A state of `21.5` becomes a reading with this number. Text such as `unavailable` gives no
      // device, so the entity is reported as an error.
      return Number.isNaN(Number(state))
        ? undefined
        : device('sensor', id, name, {}, reading('value', 'Value', Number(state), null, 1))
    default:
      return undefined
  }
}

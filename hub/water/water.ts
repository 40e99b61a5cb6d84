/*
 * Builds the routes for irrigation and for the pool with one shared function. `water` describes
 * what differs between them in a `Setup`, and `addRoutes` turns it into routes whose paths begin
 * with the name of the service. Each service gets a runner of its own, and starting, stopping,
 * pausing and changing the mode all go through it. The zones are the arrays of `home`, which the
 * handlers change in place.
 */
import { randomUUID } from 'node:crypto'
import { irrigation, waterSources } from '@/services/water/irrigation'
import { pool } from '@/services/water/pool'
import type { WaterService, ZoneDevices } from '@/services/water/service'
import type { WaterZone } from '@/services/water/types'
import type { Hub } from '../hub'
import { allow, bodyOf, find, HubError, numberIn, textOf, type RequestContext } from '../http'
import { LONGEST_RUN, addDeviceRoutes, addScheduleRoutes } from './zoneRoutes'
import { createZoneRunner, type Watch } from './zoneRunner'

interface Setup {
  /**
   * The runner and the routes for devices and schedules are given this same array. Zones are
   * therefore added and removed in place, and the array is never replaced.
   */
  zones: WaterZone[]
  /** The last part of the URL that pauses a zone. */
  pausePath: string
  /** The kinds of devices that a zone has, by their name in the URL. */
  devices: Record<string, ZoneDevices>
  watches: Watch[]
}

const HOUR = 3_600_000
const MODES = ['OFF', 'MANUAL', 'AUTO']

/**
 * The irrigation and the pool: zones that run for some time. Residents control them, installers set
 * them up.
 */
export function water(hub: Hub) {
  addRoutes(hub, irrigation, {
    zones: hub.home.irrigationZones,
    pausePath: 'rain-delay',
    devices: {
      sensors: irrigation.sensors,
      outputs: irrigation.outputs,
      'water-sources': waterSources,
    },
    watches: [
      {
        valueId: 'valve-box-leak.state',
        isBad: Boolean,
        flag: 'leakDetected',
        raised: 'leak_detected',
        cleared: 'leak_cleared',
        stops: true,
      },
    ],
  })
  addRoutes(hub, pool, {
    zones: hub.home.poolZones,
    pausePath: 'maintenance',
    devices: { sensors: pool.sensors, outputs: pool.outputs },
    watches: [
      {
        valueId: 'pool-water.orp',
        // 649 is bad, 650 is not. Unlike the leak above, the two watches of the pool don't set
        // `stops`.
        isBad: (redox) => Number(redox) < 650,
        flag: 'chemicalAlert',
        raised: 'chemical_alert',
        cleared: 'chemical_cleared',
      },
      {
        valueId: 'pool-water.temperature',
        // 32 degrees is still accepted, 32.5 is not.
        isBad: (degrees) => Number(degrees) > 32,
        flag: 'temperatureAlert',
        raised: 'temperature_alert',
        cleared: 'temperature_cleared',
      },
    ],
  })
}

function addRoutes(hub: Hub, service: WaterService, { zones, pausePath, devices, watches }: Setup) {
  const { api } = hub
  const { name } = service
  const runner = createZoneRunner(hub, service, zones, watches)
  // Searches at the time of the request, so zones that were added later are found too.
  const zoneOf = (call: RequestContext) => find(zones, call.req.param('id') ?? '', 'Zone')

  api.get(`/${name}/zones`, (call) => call.json(zones))
  api.post(`/${name}/zones`, async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    const mode = modeOf(body, MODES)
    // The new zone comes last: after four zones, its `sortOrder` is 5. `waterSources` exists only
    // if the service has that kind of device, since spreading false adds no field. `runtime`
    // starts with the same mode as the zone.
    const zone: WaterZone = {
      id: randomUUID(),
      zoneName: textOf(body, 'zoneName'),
      icon: textOf(body, 'icon'),
      mode,
      enabled: true,
      sortOrder: zones.length + 1,
      config: null,
      sensors: [],
      outputs: [],
      ...('water-sources' in devices && { waterSources: [] }),
      schedules: [],
      runtime: { mode, running: false, startedAt: null },
    }
    zones.push(zone)
    return call.json(zone, 201)
  })
  api.put(`/${name}/zones/:id`, async (call) => {
    const body = await bodyOf(call)
    // Residents may change the mode, but the name and the icon are left to installers. A request
    // that contains both kinds of change needs an installer.
    if ('zoneName' in body || 'icon' in body) allow(call, 'installer')
    else allow(call, 'resident', 'installer')
    const zone = zoneOf(call)
    // Checks the texts before the mode is set, so a wrong name doesn't leave the request half
    // done.
    const changes = {
      zoneName: 'zoneName' in body ? textOf(body, 'zoneName') : zone.zoneName,
      icon: 'icon' in body ? textOf(body, 'icon') : zone.icon,
    }
    // Besides the usual modes, the zone's present mode is accepted. A client can thus send a zone
    // back unchanged even if its mode isn't in `MODES`.
    if ('mode' in body) runner.setMode(zone, modeOf(body, [...MODES, zone.mode]))
    return call.json(Object.assign(zone, changes))
  })
  api.delete(`/${name}/zones/:id`, (call) => {
    allow(call, 'installer')
    const zone = zoneOf(call)
    // Has to come first, because no route can find the zone to stop it once it is removed.
    runner.stop(zone)
    zones.splice(zones.indexOf(zone), 1)
    return call.json({ success: true })
  })
  api.get(`/${name}/zones/:id/log`, (call) => {
    const limit = Number(call.req.query('limit') ?? 100)
    return call.json(runner.logOf(zoneOf(call)).slice(0, limit))
  })

  /** Adds a route for a command that residents may give to a zone. */
  const command = (path: string, run: (zone: WaterZone, call: RequestContext) => unknown) =>
    api.post(`/${name}/zones/:id/${path}`, async (call) => {
      allow(call, 'resident', 'installer')
      // Waits for the command, so that an error in it, such as a wrong duration, reaches the
      // client instead of a success.
      await run(zoneOf(call), call)
      return call.json({ success: true })
    })
  command('start', async (zone, call) => {
    const seconds = numberIn(await bodyOf(call), 'durationSeconds', 1, LONGEST_RUN)
    // Comes after the body has been read. Nothing is awaited between this check and the start, so
    // the state can't change in between.
    if (service.isBlocked(zone.runtime!)) throw new HubError(409, `${zone.zoneName} can't run now`)
    runner.start(zone, seconds)
  })
  // Passed without its object, so `stop` must not rely on `this`.
  command('stop', runner.stop)
  // Takes 1 to 168 hours and hands them on in milliseconds: 24 hours are 86,400,000.
  command(pausePath, async (zone, call) =>
    runner.pauseFor(zone, numberIn(await bodyOf(call), 'hours', 1, 7 * 24) * HOUR),
  )

  // One set of routes for each kind of device, which makes three for irrigation and two for the
  // pool.
  for (const [path, kind] of Object.entries(devices)) addDeviceRoutes(hub, name, zones, path, kind)
  addScheduleRoutes(hub, name, zones)
}

/**
 * The cast only satisfies the compiler. A missing mode or one that isn't text is not in the list,
 * and so gets the 400.
 */
function modeOf({ mode }: Record<string, unknown>, modes: string[]): string {
  if (!modes.includes(mode as string)) throw new HubError(400, `mode must be ${modes.join(', ')}`)
  return mode as string
}

/*
 * Lets clients edit the devices and schedules of water zones over HTTP. Each route first calls
 * `allow` for the installer role, then looks up its target and changes the lists of the given
 * zones in place, so code that holds the same zone objects finds the new state on its next read.
 * Deleting goes by the entry's id alone, because those URLs name no zone.
 */
import { randomUUID } from 'node:crypto'
import type { ZoneDevices } from '@/services/water/service'
import type { WaterZone, ZoneDevice } from '@/services/water/types'
import type { Hub } from '../hub'
import { allow, bodyOf, find, HubError, numberIn, textOf } from '../http'
import { parseCron } from '../routineRules'

/**
 * In seconds, so one full day.
 */
export const LONGEST_RUN = 24 * 3600

/**
 * Adds the routes that add devices to a zone and remove them. `name` is the service's part of the
 * URL, and `path` that of the devices, such as `water-sources`.
 */
export function addDeviceRoutes(
  { api, home }: Hub,
  name: string,
  zones: WaterZone[],
  path: string,
  kind: ZoneDevices,
) {
  /** Water sources that belong to all zones, not to a single one. */
  const shared: ZoneDevice[] = []
  const listOf = (zone: WaterZone) => zone[kind.list] as ZoneDevice[]

  api.post(`/${name}/zones/:id/${path}`, async (call) => {
    allow(call, 'installer')
    const id = call.req.param('id') ?? ''
    // `global` stands for the shared list only with water sources. For other paths it is looked up
    // as an ordinary zone id.
    const isShared = path === 'water-sources' && id === 'global'
    const list = isShared ? shared : listOf(find(zones, id, 'Zone'))
    const body = await bodyOf(call)
    const device = find(home.devices, textOf(body, 'deviceId'), 'Device')
    const role = textOf(body, kind.role)
    // `kind.role` names both the field in the request and the property of the stored item, so one
    // route serves several kinds of devices.
    if (!kind.roles.some(({ value }) => value === role)) {
      throw new HubError(400, `${kind.role} is unknown`)
    }
    const item = {
      id: randomUUID(),
      deviceId: device.id,
      device: { deviceName: device.deviceName },
      [kind.role]: role,
      enabled: true,
    }
    list.push(item)
    return call.json(item, 201)
  })
  api.delete(`/${name}/${path}/:id`, (call) => {
    allow(call, 'installer')
    removeFrom([shared, ...zones.map(listOf)], call.req.param('id') ?? '')
    return call.json({ success: true })
  })
}

export function addScheduleRoutes({ api }: Hub, name: string, zones: WaterZone[]) {
  const lists = () => zones.map(({ schedules }) => schedules)

  api.post(`/${name}/zones/:id/schedules`, async (call) => {
    allow(call, 'installer')
    const zone = find(zones, call.req.param('id'), 'Zone')
    // The new id comes after the spread, so that an `id` in the request can't replace it.
    const schedule = { ...scheduleFields(await bodyOf(call)), id: randomUUID() }
    zone.schedules.push(schedule)
    return call.json(schedule, 201)
  })
  api.put(`/${name}/schedules/:id`, async (call) => {
    allow(call, 'installer')
    const schedule = find(lists().flat(), call.req.param('id'), 'Schedule')
    const { id } = schedule
    // Changes the stored object itself, which keeps its place in the zone's list. The old id is
    // assigned last and so wins over one in the request.
    return call.json(Object.assign(schedule, scheduleFields(await bodyOf(call)), { id }))
  })
  api.delete(`/${name}/schedules/:id`, (call) => {
    allow(call, 'installer')
    removeFrom(lists(), call.req.param('id'))
    return call.json({ success: true })
  })
}

function scheduleFields(body: Record<string, unknown>) {
  textOf(body, 'scheduleName')
  if (!parseCron(textOf(body, 'cronExpression'))) {
    throw new HubError(400, 'cronExpression must have five fields, such as 0 6 * * *')
  }
  numberIn(body, 'durationSeconds', 1, LONGEST_RUN)
  return body as unknown as WaterZone['schedules'][number]
}

function removeFrom(lists: { id: string }[][], id: string) {
  const entry = find(lists.flat(), id, 'Entry')
  // `flat` copies references, not entries, so the list that holds this very object can be found by
  // identity.
  const list = lists.find((items) => items.includes(entry))!
  // Removes the entry in place. A filtered copy would leave the zone's own list unchanged.
  list.splice(list.indexOf(entry), 1)
}

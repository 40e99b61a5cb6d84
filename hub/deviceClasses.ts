/*
 * Offers the device classes to clients and builds devices from them. A class comes as a plan with
 * its defaults and setting definitions, and the routes get it through `planOf`. Creating a device
 * merges and checks the settings first, then builds the values, links them to the bus and only
 * then adds the device to the home. Resetting the values of an existing device uses the same plan
 * again.
 */
import { randomUUID } from 'node:crypto'
import type { Settings } from '@/devices/editor/deviceClasses'
import { isRecord } from '@/core/parseRecords'
import { setLink } from './home/buses/links'
import { freshValues, describeClass, isOfClass, type ClassPlan } from './home/deviceClasses'
import type { SentDevice } from './home/home'
import { device as deviceWith } from './home/valueBuilders'
import type { Hub } from './hub'
import { allow, bodyOf, find, HubError, textOf } from './http'

/** The device classes, and the creation of devices from them. */
export function deviceClasses({ api, home, emit }: Hub) {
  // Throws 404 for an unknown class, so callers can use the plan without a check. A device without
  // a type is looked up with an empty id.
  function planOf(classId: string): ClassPlan {
    const plan = home.deviceClasses.find(({ deviceClass }) => deviceClass.classId === classId)
    if (!plan) throw new HubError(404, 'Device class not found')
    return plan
  }

  api.get('/device-classes', (call) => {
    const { integration, category } = call.req.query()
    // A missing or empty filter lets every class through, and two filters must both match.
    return call.json(
      home.deviceClasses
        .map(({ deviceClass }) => deviceClass)
        .filter((item) => !integration || item.integrationTypes.includes(integration))
        .filter((item) => !category || item.category === category),
    )
  })

  api.get('/device-classes/:id', (call) =>
    call.json(
      describeClass(planOf(call.req.param('id')), parseSettings(call.req.query('settings'))),
    ),
  )

  api.post('/device-classes/:id/validate-settings', async (call) => {
    // Problems are part of a normal answer here, with all of them listed. Creating a device
    // reports only the first one, as an error.
    const errors = settingErrors(planOf(call.req.param('id')), await bodyOf(call))
    return call.json({ valid: errors.length === 0, errors })
  })

  api.post('/devices', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    const plan = planOf(textOf(body, 'classId'))
    // Sent settings win over the defaults key by key. With defaults `{ a: 1, b: 2 }`, sending `{
    // b: 3 }` gives `{ a: 1, b: 3 }`. Settings that are no object are ignored.
    const settings = { ...plan.defaults, ...(isRecord(body.settings) ? body.settings : {}) }
    const [error] = settingErrors(plan, settings)
    if (error) throw new HubError(400, error)
    // An empty room id means no room, but any other id must belong to an existing one.
    const roomId = body.roomId ? find(home.rooms, String(body.roomId), 'Room').id : null
    const integration = find(home.integrations, textOf(body, 'integrationId'), 'Integration')
    const now = new Date().toISOString()
    // Anything that isn't text counts as not given. The icon then comes from the class, and the
    // other texts stay null.
    const text = (name: string) => (typeof body[name] === 'string' ? body[name] : null)
    const device = deviceWith(plan.deviceClass.classId, randomUUID(), textOf(body, 'deviceName'), {
      integrationId: integration.id,
      roomId,
      settings,
      icon: text('icon') ?? plan.deviceClass.icon,
      shortName: text('shortName'),
      speechFullName: text('speechFullName'),
      speechShortName: text('speechShortName'),
      enabled: body.enabled !== false,
      sortOrder: home.devices.length + 1,
      createdAt: now,
      updatedAt: now,
    })
    // The values must exist before the datapoints are linked, since `linkValue` looks them up by
    // key.
    device.values = freshValues(device, plan)
    for (const datapoint of Array.isArray(body.datapoints) ? body.datapoints : []) {
      linkValue(device, datapoint as Datapoint)
    }
    // Added only after all links have succeeded, so a datapoint with an unknown key refuses the
    // request without leaving a half-built device in the home.
    home.devices.push(device)
    emit('device:created', device)
    return call.json(device, 201)
  })

  api.post('/devices/:id/reinit-values', (call) => {
    allow(call, 'installer')
    const device = find(home.devices, call.req.param('id'), 'Device')
    const plan = planOf(device.deviceType ?? '')
    // Values that come from the user, or that don't belong to the class, survive the reset. The
    // rest are built anew and placed before them.
    const keptValues = device.values.filter((value) => value.source === 'user' || !isOfClass(value))
    device.values = [...freshValues(device, plan), ...keptValues]
    emit('device:updated', device)
    return call.json({ values: device.values })
  })
}

interface Datapoint {
  property_key: string
  propertyId?: string
  config: { role: string; groupAddress?: string; dpt?: number } & Record<string, unknown>
}

/** Links a value of a new device to a KNX group address or to a property of a Matter node. */
function linkValue(device: SentDevice, { property_key, propertyId, config }: Datapoint) {
  const value = device.values.find(({ valueKey }) => valueKey === property_key)
  if (!value) throw new HubError(400, `There is no value "${property_key}"`)
  // Any role other than `control` makes a status link. A `propertyId` marks the link as Matter,
  // otherwise it is KNX. `config` is spread last, so its own keys win over these two.
  setLink(value, config.role === 'control' ? 'control' : 'status', {
    propertyType: propertyId ? 'matter' : 'knx',
    propertyId,
    ...config,
  })
}

/**
 * A missing text counts as `{}`, which means no settings. The error is thrown after the `try`
 * block, so broken JSON and JSON of the wrong kind end in the same answer.
 */
function parseSettings(text: string | undefined): Settings {
  try {
    const settings: unknown = JSON.parse(text ?? '{}')
    if (isRecord(settings)) return settings
  } catch {
    // The text isn't JSON, so it is refused like any other text that isn't a JSON object.
  }
  throw new HubError(400, 'settings must be a JSON object')
}

/**
 * Walks the settings of the class, so keys the class doesn't know are not reported. A missing or
 * null setting is no error.
 */
function settingErrors({ settings, defaults }: ClassPlan, newSettings: Settings): string[] {
  return settings.flatMap(({ settingKey, label, options }) => {
    const value = newSettings[settingKey] ?? null
    if (value === null) return []
    if (options) {
      // Compared strictly, so the text "2" doesn't match a choice with the number 2.
      return options.some((option) => option.value === value) ? [] : [`${label} has no such choice`]
    }
    // The default decides the type: where it is 5, the number 7 passes and the text "7" is
    // refused.
    const expectedType = typeof (defaults[settingKey] ?? {})
    return typeof value === expectedType ? [] : [`${label} must be a ${expectedType}`]
  })
}

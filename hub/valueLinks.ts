/*
 * Lets installers list the datapoints of an integration, add values to a device, remove those
 * again, and link values to datapoints. The handlers change the devices in `home` directly and
 * then emit `device:updated` with the whole device. All checks come before the first change, so a
 * refused request leaves the device as it was.
 */
import { randomUUID } from 'node:crypto'
import { isRecord } from '@/core/parseRecords'
import type { ValueReference } from '@/devices/editor/references/references'
import { hasDatapoint } from './home/buses/buses'
import { datapointOf, isLinkType, setLink } from './home/buses/links'
import { matterTree } from './home/buses/matterTree'
import type { Home, SentDevice } from './home/home'
import { withValues } from './home/valueBuilders'
import type { Hub } from './hub'
import { allow, bodyOf, find, HubError, textOf } from './http'

const valueTypes = ['number', 'boolean', 'string', 'enum']

/**
 * The datapoints of integrations, the links of device values to them, and values that users add to
 * a device.
 */
export function valueLinks({ api, home, emit }: Hub) {
  api.get('/integrations/:id/datapoints', (call) => {
    allow(call, 'installer')
    const { id } = find(home.integrations, call.req.param('id'), 'Integration')
    const { datapoints, matterNodes } = home.buses
    // An integration without Matter nodes gives undefined here. Spreading undefined adds nothing,
    // so the response then has no `matter` field. The same holds for an integration without
    // datapoints.
    const nodes = matterNodes.get(id)
    const matter = nodes && { matter: matterTree(nodes, home.devices) }
    return call.json({ ...datapoints.get(id), ...matter })
  })

  api.post('/devices/:id/values', async (call) => {
    allow(call, 'installer')
    const device = find(home.devices, call.req.param('id'), 'Device')
    const body = await bodyOf(call)
    const valueKey = textOf(body, 'valueKey').trim()
    // Tested after trimming: " target_temp " is accepted as "target_temp", but "target-temp" is
    // refused.
    if (!/^\w+$/.test(valueKey)) {
      throw new HubError(400, 'A value key has only letters, digits and underscores')
    }
    // A key may occur only once in a device. Upper and lower case differ, so "Power" and "power"
    // can exist side by side.
    if (device.values.some((value) => value.valueKey === valueKey)) {
      throw new HubError(409, `${device.deviceName} has a value "${valueKey}" already`)
    }
    const valueType = textOf(body, 'valueType')
    if (!valueTypes.includes(valueType)) {
      throw new HubError(400, `valueType must be one of ${valueTypes.join(', ')}`)
    }
    const now = new Date().toISOString()
    // `withValues` gets a copy of the device without values, so its result holds just the new one.
    // The value is added to the real device below. `settable` must be the boolean true, as any
    // other value makes it read-only.
    const [value] = withValues({ ...device, values: [] }, [
      {
        id: randomUUID(),
        valueKey,
        name: textOf(body, 'name').trim(),
        valueType,
        unit: body.unit ? textOf(body, 'unit') : null,
        currentValue: null,
        modeSettable: body.settable === true,
        source: 'user',
        createdAt: now,
        updatedAt: now,
      },
    ]).values
    device.values.push(value!)
    emit('device:updated', device)
    return call.json(value, 201)
  })

  api.delete('/devices/:id/values/:valueId', (call) => {
    allow(call, 'installer')
    const device = find(home.devices, call.req.param('id'), 'Device')
    const value = find(device.values, call.req.param('valueId'), 'Value')
    // The route above marks its values with the source "user". Only values with this mark can be
    // deleted.
    if (value.source !== 'user') throw new HubError(409, `${value.name} belongs to the device`)
    device.values.splice(device.values.indexOf(value), 1)
    emit('device:updated', device)
    return call.json({ success: true })
  })

  /**
   * Changes the links of a value. A link that the request leaves out stays, and null removes it.
   */
  api.patch('/devices/:id/values/:valueId/references', async (call) => {
    allow(call, 'installer')
    const device = find(home.devices, call.req.param('id'), 'Device')
    const value = find(device.values, call.req.param('valueId'), 'Value')
    const body = await bodyOf(call)
    // Tests for undefined only, so that null gets through and can remove a link.
    const directions = (['status', 'control'] as const).filter(
      (direction) => body[direction] !== undefined,
    )
    // Parses all links before the first one is set. If `status` is valid and `control` is not,
    // neither changes.
    const links = directions.map(
      (direction) => [direction, parseLink(home, device, body[direction])] as const,
    )
    for (const [direction, link] of links) setLink(value, direction, link)
    emit('device:updated', device)
    return call.json(value)
  })
}

/**
 * Checks a link against the integration of the device and returns it unchanged, or null to remove
 * the link.
 */
function parseLink(home: Home, device: SentDevice, link: unknown): ValueReference | null {
  if (link === null) return null
  if (!isRecord(link) || !isLinkType(link.propertyType)) {
    throw new HubError(400, 'A link must name its propertyType')
  }
  const { id, integrationName, integrationType } = find(
    home.integrations,
    device.integrationId ?? '',
    'Integration',
  )
  // A device belongs to one integration, so its values can't be linked to datapoints of another
  // type.
  if (link.propertyType !== integrationType) {
    throw new HubError(400, `${device.deviceName} can only be linked to ${integrationName}`)
  }
  // A link may lack a datapoint, and is then accepted as it is. If it names one, this must exist
  // in the device's own integration, not just in any.
  const datapointId = datapointOf(link as ValueReference)
  if (datapointId && !hasDatapoint(home.buses, id, datapointId)) {
    throw new HubError(400, `${integrationName} has no datapoint "${datapointId}"`)
  }
  return link as ValueReference
}

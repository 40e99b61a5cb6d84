/*
 * Serves the alarm zones over HTTP: it checks the request, changes the zone objects in
 * `home.securityZones`, and leaves arming, disarming, alarms and the log to the guard. The guard
 * reads the same objects, so a sensor that is added or bypassed here counts from the next value
 * event. Arming and disarming go through `checkPin`, which turns a PIN into a user. Sensors,
 * outputs, panels, contacts and armed values share one scheme: a POST route of their own adds a
 * member, and `serveMembers` adds the routes that change and delete it.
 */
import { randomUUID } from 'node:crypto'
import type { ArmMode, SecurityZone } from '@/services/security/types'
import type { Account } from '../home/home'
import { describeDevice, pinsOfHome, newZone as newZone, type Pins } from '../home/security'
import { allow, bodyOf, find, HubError, numberIn, textOf, type RequestContext } from '../http'
import type { Hub } from '../hub'
import { createGuard } from './guard'

/**
 * DISARMED is in this list because `autoArmMode` accepts it. The arm route excludes it itself.
 */
const modes: ArmMode[] = ['ARMED_AWAY', 'ARMED_STAY', 'ARMED_NIGHT', 'DISARMED']
const contactTypes = ['SMS', 'CALL', 'EMAIL', 'WEBHOOK', 'PUSH']

type Body = Record<string, unknown>
interface Member {
  id: string
}

/**
 * Alarm zones, which are armed and disarmed by PIN, with their sensors, outputs, panels and
 * contacts.
 */
export function security(hub: Hub) {
  const { api, home } = hub
  const guard = createGuard(hub)
  const pins = pinsOfHome()

  const zoneOf = (call: RequestContext) =>
    find(home.securityZones, call.req.param('id') ?? '', 'Zone')

  /**
   * Returns the user whose PIN was entered, and whether it was the duress PIN. Only the PIN shows
   * who arms or disarms a zone, because nobody is signed in at a wall panel.
   */
  function checkPin(body: Body): { by: Account; underDuress: boolean } {
    const pin = textOf(body, 'pin')
    for (const [userId, { security, duress }] of pins) {
      // The user is looked up at each attempt, so the PIN of a user who has been deleted no longer
      // matches.
      const by = home.users.find(({ id }) => id === userId)
      if (by && (pin === security || pin === duress)) return { by, underDuress: pin === duress }
    }
    throw new HubError(403, 'Wrong PIN')
  }

  api.get('/security/zones', (call) => call.json(home.securityZones))
  api.post('/security/zones', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    const zone = newZone(randomUUID(), textOf(body, 'zoneName'), 'shield', settingsOf(body))
    home.securityZones.push(zone)
    return call.json(zone, 201)
  })
  api.put('/security/zones/:id', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    // The name may be missing here, but if it is sent, it has to pass the same check as for a new
    // zone. The result isn't needed, because `settingsOf` copies the value.
    if ('zoneName' in body) textOf(body, 'zoneName')
    return call.json(Object.assign(zoneOf(call), settingsOf(body)))
  })
  api.delete('/security/zones/:id', (call) => {
    allow(call, 'installer')
    home.securityZones.splice(home.securityZones.indexOf(zoneOf(call)), 1)
    return call.json({ success: true })
  })

  api.post('/security/zones/:id/arm', async (call) => {
    const zone = zoneOf(call)
    const body = await bodyOf(call)
    // DISARMED finds no mode and gives a 400, so this route can't be used to disarm a zone.
    const mode = modes.find((known) => known === body.mode && known !== 'DISARMED')
    if (!mode) throw new HubError(400, 'mode is one of the armed modes')
    // `checkPin` runs before `guard.arm` and throws if the PIN is wrong, so no log entry is
    // written and no exit delay starts.
    guard.arm(zone, mode, checkPin(body).by)
    return call.json({ success: true })
  })
  api.post('/security/zones/:id/disarm', async (call) => {
    const zone = zoneOf(call)
    const { by, underDuress } = checkPin(await bodyOf(call))
    guard.disarm(zone, by, underDuress)
    // The answer is the same for both kinds of PIN, so the client can't tell that the duress PIN
    // was used.
    return call.json({ success: true })
  })
  api.post('/security/zones/:id/panic', (call) => {
    // A wall panel has no user, so `by` is undefined there and the log entry names nobody.
    const by = home.users.find(({ id }) => id === call.get('user')?.id)
    guard.raiseAlarm(zoneOf(call), 'PANIC', { by })
    return call.json({ success: true })
  })
  api.get('/security/zones/:id/log', (call) => {
    allow(call, 'resident', 'installer')
    // The guard puts new entries first, so this returns the latest ones. A limit of 20 gives up to
    // 20 entries, and a missing, zero or non-numeric limit gives up to 50.
    return call.json(guard.logOf(zoneOf(call)).slice(0, Number(call.req.query('limit')) || 50))
  })

  /**
   * Returns the requested device as a new member of a zone. If the zone already has this device,
   * the request is refused.
   */
  function newMember({ deviceId }: Body, members: { deviceId: string }[]) {
    // A missing `deviceId` becomes the text "undefined", which ends in the 404 below unless a
    // device has that id.
    const id = String(deviceId)
    const device = describeDevice(home.devices, home.rooms, id)
    if (!device) throw new HubError(404, 'Device not found')
    // Callers pass the list of one kind, so a device can be both a sensor and an output of the
    // same zone, but not two sensors of it.
    if (members.some((member) => member.deviceId === id)) {
      throw new HubError(409, `${device.deviceName} is part of this zone already`)
    }
    return { id: randomUUID(), deviceId: id, device }
  }

  /** Returns the member with the id in the path, and the zone that it belongs to. */
  function memberIn<T extends Member>(call: RequestContext, listOf: (zone: SecurityZone) => T[]) {
    const id = call.req.param('id') ?? ''
    // The path contains no zone id, so the zones are searched for the member. If none has it,
    // `find` gets an empty list and has to refuse the request. The `zone!` in `serveMembers`
    // relies on that.
    const zone = home.securityZones.find((item) => listOf(item).some((member) => member.id === id))
    const list = zone ? listOf(zone) : []
    return { zone, member: find(list, id, 'Record'), list }
  }

  /** Adds the routes that change and delete one kind of members, such as sensors. */
  function serveMembers<T extends Member>(
    name: string,
    listOf: (zone: SecurityZone) => T[],
    changesOf: (body: Body) => Partial<T>,
    onChange?: (zone: SecurityZone, member: T, changes: Partial<T>, by: Account | null) => void,
  ) {
    api.on(['PATCH', 'PUT'], `/security/${name}/:id`, async (call) => {
      const user = allow(call, 'resident', 'installer')
      const { zone, member } = memberIn(call, listOf)
      // The body is checked before the member is touched, so an invalid request changes nothing.
      const changes = changesOf(await bodyOf(call))
      Object.assign(member, changes)
      // The callback gets just the fields of this request, not the whole member. So if a client
      // changes `enabled` on a sensor that is bypassed already, no second bypass is logged.
      onChange?.(zone!, member, changes, home.users.find(({ id }) => id === user.id) ?? null)
      return call.json(member)
    })
    api.delete(`/security/${name}/:id`, (call) => {
      allow(call, 'resident', 'installer')
      const { list, member } = memberIn(call, listOf)
      list.splice(list.indexOf(member), 1)
      return call.json({ success: true })
    })
  }

  api.post('/security/zones/:id/sensors', async (call) => {
    allow(call, 'resident', 'installer')
    const { sensors } = zoneOf(call)
    // With `modeConfig` null, the guard takes the sensor as armed in each armed mode and without
    // an entry delay, so it raises the alarm at once.
    const defaultFields = { enabled: true, bypass: false, modeConfig: null }
    const sensor = { ...newMember(await bodyOf(call), sensors), ...defaultFields }
    sensors.push(sensor)
    return call.json(sensor, 201)
  })
  serveMembers(
    'sensors',
    ({ sensors }) => sensors,
    (body) => parseFields(body, { bypass: 'boolean', enabled: 'boolean', modeConfig: 'object' }),
    (zone, sensor, { bypass }, by) =>
      bypass && guard.addLogEntry(zone, 'SENSOR_BYPASS', { by, sensor }),
  )

  api.post('/security/zones/:id/outputs', async (call) => {
    allow(call, 'resident', 'installer')
    const { outputs } = zoneOf(call)
    const body = await bodyOf(call)
    // Null means that no shutoff time was given. Otherwise it is between 0 and 86,400 seconds,
    // which is one day.
    const autoShutoffSeconds =
      body.autoShutoffSeconds === undefined ? null : numberIn(body, 'autoShutoffSeconds', 0, 86_400)
    const output = { ...newMember(body, outputs), autoShutoffSeconds }
    outputs.push(output)
    return call.json(output, 201)
  })
  serveMembers(
    'outputs',
    ({ outputs }) => outputs,
    (body) => parseFields(body, { autoShutoffSeconds: 'number' }),
  )

  api.post('/security/zones/:id/panels', async (call) => {
    allow(call, 'resident', 'installer')
    const { panels } = zoneOf(call)
    const panel = { ...newMember(await bodyOf(call), panels), enabled: true }
    panels.push(panel)
    return call.json(panel, 201)
  })
  serveMembers(
    'panels',
    ({ panels }) => panels,
    (body) => parseFields(body, { enabled: 'boolean' }),
  )

  const contactFields = {
    contactType: 'string',
    contactName: 'string',
    phoneNumber: 'string',
    apiEndpoint: 'string',
    autoCall: 'boolean',
    callDelaySeconds: 'number',
    enabled: 'boolean',
  } as const
  // Checks both new contacts and changes to existing ones, so a change also has to contain the
  // name and a valid type, even if they stay the same.
  function contactOf(body: Body) {
    textOf(body, 'contactName')
    if (!contactTypes.includes(String(body.contactType))) {
      throw new HubError(400, `contactType is one of ${contactTypes.join(', ')}`)
    }
    return parseFields(body, contactFields)
  }
  api.post('/security/contacts', async (call) => {
    allow(call, 'resident', 'installer')
    const body = await bodyOf(call)
    const zone = find(home.securityZones, String(body.zoneId), 'Zone')
    const contact = { ...contactOf(body), id: randomUUID(), zoneId: zone.id }
    zone.emergencyContacts.push(contact as SecurityZone['emergencyContacts'][number])
    return call.json(contact, 201)
  })
  serveMembers('contacts', ({ emergencyContacts }) => emergencyContacts, contactOf)

  api.get('/security/zones/:id/armed-values', (call) => call.json(zoneOf(call).armedValues))
  api.post('/security/zones/:id/armed-values', async (call) => {
    allow(call, 'resident', 'installer')
    const zone = zoneOf(call)
    // `id` and `zoneId` come after the body, so they replace any values that the client sent for
    // them.
    const value = { ...(await bodyOf(call)), id: randomUUID(), zoneId: zone.id }
    zone.armedValues.push(value)
    return call.json(value, 201)
  })
  // Drops `id` and `zoneId` from a change, so that a value keeps its identity and its zone. The
  // other fields are stored as they were sent.
  serveMembers(
    'armed-values',
    ({ armedValues }) => armedValues,
    ({ id: _, zoneId: __, ...fields }) => fields,
  )
  api.post('/security/zones/:id/alarm-device', (call) => {
    allow(call, 'installer')
    const zone = zoneOf(call)
    zone.alarmZoneDeviceId = 'garage-alarm'
    return call.json({ id: zone.alarmZoneDeviceId })
  })

  for (const kind of ['security', 'duress'] as const) {
    api.put(`/security/users/:id/${kind}-pin`, async (call) => {
      const account = find(home.users, call.req.param('id'), 'User')
      // Users may set their own PINs whatever their role is. For the PIN of someone else, `allow`
      // decides.
      if (call.get('user')?.id !== account.id) allow(call)
      const pin = textOf(await bodyOf(call), 'pin')
      if (!/^\d{6}$/.test(pin)) throw new HubError(400, 'A PIN has six digits')
      const ownPins = pins.get(account.id) ?? { security: '', duress: '' }
      // `checkPin` has nothing but the PIN to go by, so a PIN may stand for just one user and one
      // kind. If a user's security PIN is 123456, sending it again as the security PIN is
      // accepted. As the duress PIN it is refused, because each normal disarming would then count
      // as duress.
      const isTaken = [...pins].some(([id, other]) =>
        Object.entries(other).some(
          ([pinKind, existingPin]) =>
            existingPin === pin && (id !== account.id || pinKind !== kind),
        ),
      )
      if (isTaken) throw new HubError(409, 'Please choose another PIN')
      // Keeps the user's PIN of the other kind.
      pins.set(account.id, { ...ownPins, [kind]: pin } satisfies Pins)
      return call.json({ success: true })
    })
  }
}

/**
 * Returns the settings of a zone in a request. If one of them is invalid, the request is refused.
 */
function settingsOf(body: Body): Partial<SecurityZone> {
  // Missing settings are skipped, so this works for new zones and for partial changes. A null
  // `autoArmMode` is refused here, although `parseFields` would accept null.
  if ('exitDelaySeconds' in body) numberIn(body, 'exitDelaySeconds', 0, 3600)
  if ('autoArmMode' in body && !modes.includes(body.autoArmMode as ArmMode)) {
    throw new HubError(400, 'autoArmMode is a mode')
  }
  return parseFields(body, {
    zoneName: 'string',
    icon: 'string',
    exitDelaySeconds: 'number',
    autoArmEnabled: 'boolean',
    autoArmMode: 'string',
    autoArmSchedule: 'object',
    autoArmOnLeave: 'boolean',
    autoDisarmOnArrive: 'boolean',
  })
}

/** Returns the known fields of a request. A field must have the given type or be null. */
function parseFields(body: Body, types: Record<string, string>): object {
  // Unknown fields are dropped without an error. `Object.hasOwn` prevents inherited names such as
  // `toString` from counting as known.
  const knownFields = Object.entries(body).filter(([name]) => Object.hasOwn(types, name))
  for (const [name, value] of knownFields) {
    // Null is accepted for each type, so a client can clear a field. Arrays pass as "object",
    // because `typeof` doesn't distinguish them.
    if (value !== null && typeof value !== types[name]) {
      throw new HubError(400, `${name} must be a ${types[name]}`)
    }
  }
  return Object.fromEntries(knownFields)
}

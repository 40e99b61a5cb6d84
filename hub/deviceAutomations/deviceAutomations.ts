/*
 * Serves the routes under `/device-automations` and keeps the automations in `home.automations`.
 * Requests that add or change one go through the checks of `parseChange` against the type's
 * definition before anything is stored. After each stored change `updateDevice` rebuilds the state
 * values of the device, lets `begin` set the starting state and tells the clients. That order
 * matters, because `begin` can write only into values that the device already has.
 */
import { randomUUID } from 'node:crypto'
import { roleLabel } from '@/devices/automations/automationLooks'
import type { AutomationChange, AutomationSetting } from '@/devices/automations/deviceAutomations'
import { bindingsOf, withAutomations, type SentAutomation } from '../home/automations'
import type { Hub } from '../hub'
import { allow, bodyOf, find, flagOf, HubError, textOf, type RequestContext } from '../http'
import { runAutomations } from './runAutomations'
import { automationTypes, type AutomationType } from './types'

type Body = Record<string, unknown>

/** Automations of single devices, such as a light that follows a motion sensor. */
export function deviceAutomations(hub: Hub) {
  const { api, home, emit } = hub
  const { begin } = runAutomations(hub)
  const automationOf = (call: RequestContext) =>
    find(home.automations, call.req.param('id') ?? '', 'Automation')
  // A missing id becomes the text "undefined" and is looked up like any other id.
  const deviceOf = (id: unknown) => find(home.devices, String(id), 'Device')

  api.get('/device-automations', (call) => {
    const deviceId = call.req.query('deviceId')
    // A missing or empty `deviceId` selects the automations of all devices.
    const matchingAutomations = home.automations.filter(
      (item) => !deviceId || item.deviceId === deviceId,
    )
    return call.json(
      matchingAutomations.map(({ bindings, ...item }) => ({
        ...item,
        binding_count: bindings.length,
      })),
    )
  })

  api.get('/device-automations/meta/types', (call) => {
    const type = call.req.query('deviceType')
    // Only a missing `deviceType` selects all types. An empty one matches none, since no
    // definition lists an empty device type.
    const matchingTypes = automationTypes.filter(
      ({ deviceTypes }) => type === undefined || deviceTypes.includes(type),
    )
    // `deviceTypes` is used for matching on the hub and is left out of the answer.
    return call.json(matchingTypes.map(({ deviceTypes: _, ...definition }) => definition))
  })

  api.get('/device-automations/devices/:id/bindings', (call) =>
    call.json(bindingsOf(deviceOf(call.req.param('id')), home.automations)),
  )

  api.post('/device-automations', async (call) => {
    allow(call, 'installer')
    const body = await bodyOf(call)
    const device = deviceOf(body.deviceId)
    const definition = automationTypeOf(textOf(body, 'automationType'))
    // A device without a type is compared as an empty text and so fits no automation. This check
    // comes before the bindings and settings are read, which is why a freezer gets 409 even if the
    // rest of the body is valid.
    if (!definition.deviceTypes.includes(device.deviceType ?? ''))
      throw new HubError(409, `${definition.name} does not fit ${device.deviceName}`)
    // `parseChange` throws on a bad body, so nothing has been added to the home by then. The id,
    // type and device are set after the spread and come from the hub's own lookups.
    const automation: SentAutomation = {
      ...parseChange(body, definition, device.id),
      id: randomUUID(),
      automationType: definition.automationType,
      deviceId: device.id,
    }
    // The automation must be in the list before `updateDevice` runs, which derives the device's
    // state values from that list and begins only automations it finds there.
    home.automations.push(automation)
    updateDevice(automation)
    return call.json(automation, 201)
  })

  api.get('/device-automations/:id', (call) => {
    const automation = automationOf(call)
    const bindings = automation.bindings.map((binding) => {
      // Searches all devices, because a binding such as a motion trigger may lead to a value of
      // another device. If the value no longer exists, the names stay undefined and drop out of
      // the JSON.
      const device = home.devices.find(({ values }) =>
        values.some(({ id }) => id === binding.valueId),
      )
      const value = device?.values.find(({ id }) => id === binding.valueId)
      return {
        ...binding,
        deviceName: device?.deviceName,
        valueName: value?.name,
        valueKey: value?.valueKey,
      }
    })
    return call.json({ ...automation, bindings })
  })

  api.put('/device-automations/:id', async (call) => {
    allow(call, 'installer')
    const automation = automationOf(call)
    const body = await bodyOf(call)
    // A body with `enabled` as its sole key just switches the automation on or off. Any other body
    // counts as a full replacement: `{ name: "Hall" }` alone is refused because `bindings` is not
    // a list.
    const changesOnlyEnabled = Object.keys(body).join() === 'enabled'
    const { automationType, deviceId } = automation
    // The new fields are worked out before the assignment, so a refused body leaves the automation
    // as it was. Type and device come from the stored automation. Changing the object in place
    // keeps its identity, on which `includes` in `updateDevice` and `indexOf` in the delete route
    // depend.
    Object.assign(
      automation,
      changesOnlyEnabled
        ? { enabled: flagOf(body, 'enabled') }
        : parseChange(body, automationTypeOf(automationType), deviceId),
    )
    updateDevice(automation)
    return call.json(automation)
  })

  api.delete('/device-automations/:id', (call) => {
    allow(call, 'installer')
    const automation = automationOf(call)
    // Removed first, so that `updateDevice` works from a list without it and doesn't begin it
    // again.
    home.automations.splice(home.automations.indexOf(automation), 1)
    updateDevice(automation)
    return call.json({ success: true })
  })

  /**
   * Updates a device after one of its automations was added, changed or deleted. The device has
   * values that hold the state of its automations, such as the end of a timer.
   */
  function updateDevice(automation: SentAutomation) {
    const device = home.devices.find(({ id }) => id === automation.deviceId)
    if (!device) return
    Object.assign(device, withAutomations(device, home.automations))
    if (home.automations.includes(automation)) begin(automation)
    // Sent last, so that clients receive the device with the starting state already filled in.
    emit('device:updated', device)
  }

  // Throws at the first problem, in the order bindings, required roles, settings, name and enabled
  // flag. The result holds only these four fields, so other keys of the body are not taken over.
  function parseChange(body: Body, definition: AutomationType, deviceId: string): AutomationChange {
    const { bindings, config } = body
    if (!Array.isArray(bindings)) throw new HubError(400, 'bindings must be a list')
    const parsedBindings = (bindings as Body[]).map((binding) => {
      // The optional access turns a null entry into a binding without a role, which is refused
      // like an unknown role.
      const role = definition.bindingMetadata.find((item) => item.role === binding?.bindingRole)
      if (!role) throw new HubError(400, `${definition.name} has no such binding`)
      const values = home.devices.flatMap((device) => device.values)
      const value = find(values, String(binding.valueId), 'Value')
      // For an automation of `garage-light`, the output `hall-light.on_off` is refused, while the
      // trigger `hall-motion.occupancy` passes because its role is external.
      if (role.localOnly && value.deviceId !== deviceId)
        throw new HubError(400, `${roleLabel(role.role)} must be a value of the device itself`)
      return { bindingRole: role.role, valueId: value.id }
    })
    // Asks for at least one binding per required role. Several bindings with the same role are
    // accepted, and a command then goes to each of their values.
    for (const role of definition.requiredBindings) {
      if (!parsedBindings.some(({ bindingRole }) => bindingRole === role))
        throw new HubError(400, `${roleLabel(role)} is required`)
    }
    if (typeof config !== 'object' || config === null)
      throw new HubError(400, 'config must be an object')
    definition.configSchema.forEach((field) => checkSetting(field, (config as Body)[field.key]))
    return {
      name: textOf(body, 'name'),
      enabled: flagOf(body, 'enabled'),
      config: config as Body,
      bindings: parsedBindings,
    }
  }
}

function automationTypeOf(automationType: string): AutomationType {
  const definition = automationTypes.find((item) => item.automationType === automationType)
  if (!definition) throw new HubError(400, `${automationType} is no type of automation`)
  return definition
}

function checkSetting(field: AutomationSetting, value: unknown) {
  const { label, type, required, min = -Infinity, max = Infinity } = field
  // Zero and false are not empty, so a position of 0 or a switch set to false counts as given.
  if (value === undefined || value === null || value === '') {
    // An empty optional setting passes without further checks.
    if (required) throw new HubError(400, `${label} is required`)
  } else if (type === 'number' && !(Number(value) >= min && Number(value) <= max)) {
    // The limits themselves are allowed: with 10 to 3600, both 10 and "20" pass and 5 is refused.
    // Text that is no number becomes NaN, fails both comparisons and is refused too, which is why
    // the condition negates the valid range. Other types of settings are checked for presence
    // only.
    throw new HubError(400, `${label} must lie between ${min} and ${max}`)
  }
}

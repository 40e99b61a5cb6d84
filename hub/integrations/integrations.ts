/*
 * Checks the role for the paths of an integration, answers those that don't depend on its type,
 * and sends log entries to clients. Some handlers do only their part of a request and then call
 * `next`, so that a handler registered later can complete it. Everything works directly on the
 * records in `home`, and log entries are sent but not kept.
 */
import { devicesOf } from '../devices'
import type { SentIntegration } from '../home/home'
import type { Hub } from '../hub'
import { allow, bodyOf, find, HubError, type RequestContext } from '../http'
import { integrationFor } from './integrationFor'

const messages = [
  ['info', 'connection', 'Connection is alive'],
  ['info', 'telegram', 'Values were read'],
  ['info', 'communication', 'All devices answer'],
  ['warning', 'communication', 'An answer took more than a second'],
] as const

/**
 * Provides what all types of integrations have in common: their connection, statistics, devices and
 * log. Only installers and administrators may use the paths that begin with `/integrations/:id/`.
 */
export function integrations(hub: Hub) {
  const { api, home, emit, emitPerUser } = hub
  const startedAt = Date.now()

  // Hono runs handlers in the order of their registration, so this check covers only routes that
  // are registered after it.
  api.use('/integrations/:id/*', async (call, next) => {
    allow(call, 'installer')
    await next()
  })

  const integrationOf = (call: RequestContext): SentIntegration =>
    find(home.integrations, call.req.param('id') ?? '', 'Integration')

  // The id is part of the event name, so a client can listen to the log of a single integration.
  const log = (id: string, [severity, eventType, message]: readonly [string, string, string]) =>
    emit(`logs:${id}`, { timestamp: new Date().toISOString(), severity, eventType, message })

  // The numbers are derived from the devices: three of them give 123 sent and 3,621 received
  // messages. Each device that is switched off counts as an error.
  api.get('/integrations/:id/stats', (call) => {
    const { id } = integrationOf(call)
    const devices = home.devices.filter(({ integrationId }) => integrationId === id)
    // In seconds, beginning at 93,600: ten seconds after the start it is 93,610.
    const uptime = Math.round((Date.now() - startedAt) / 1000) + 93_600
    return call.json({
      messagesSent: devices.length * 41,
      messagesReceived: devices.length * 1_207,
      errors: devices.filter(({ enabled }) => !enabled).length,
      uptime,
    })
  })

  api.post('/integrations/:id/connection/reconnect', (call) => {
    const integration = integrationOf(call)
    if (!integration.enabled) throw new HubError(409, 'This integration is switched off')
    log(integration.id, ['warning', 'connection', 'Connection closed: a new one was asked for'])
    integration.connected = true
    emitPerUser('integration:updated', (user) => integrationFor(integration, user))
    log(integration.id, ['info', 'connection', 'Connected'])
    return call.json({ success: true })
  })

  api.get('/integrations/:id/devices', (call) =>
    call.json({ devices: devicesOf(home, integrationOf(call).id) }),
  )

  api.put('/integrations/:id', async (call, next) => {
    const integration = integrationOf(call)
    const { enabled } = await bodyOf(call)
    // Switching an integration off also ends its connection, but switching it on doesn't connect
    // it.
    if (enabled === false) integration.connected = false
    await next()
  })

  function deleteDevicesOf({ id }: SentIntegration) {
    // The devices are collected first, because removing them from a list while looping over it
    // would skip the one after each removed device.
    const deletedDevices = home.devices.filter(({ integrationId }) => integrationId === id)
    for (const device of deletedDevices) {
      home.devices.splice(home.devices.indexOf(device), 1)
      emit('device:deleted', { id: device.id })
    }
    return deletedDevices.length
  }

  api.delete('/integrations/:id/devices', (call) =>
    call.json({ deleted: deleteDevicesOf(integrationOf(call)) }),
  )
  api.delete('/integrations/:id', async (call, next) => {
    allow(call, 'installer')
    // The devices go first, while the integration can still be found; `next` then passes the
    // request on.
    deleteDevicesOf(integrationOf(call))
    await next()
  })

  if (hub.simulateActivity) {
    let messageIndex = 0
    hub.every(4000, () => {
      for (const { id, connected } of home.integrations) {
        // All integrations share the index, so they get the same message at the same time, and the
        // four messages repeat every 16 seconds. One that isn't connected misses its turn.
        if (connected) log(id, messages[messageIndex % messages.length]!)
      }
      messageIndex++
    })
  }
}

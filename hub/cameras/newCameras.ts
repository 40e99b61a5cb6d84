import { randomUUID } from 'node:crypto'
import { camera as cameraDevice } from '../home/classes'
import type { Hub } from '../hub'
import { allow, bodyOf, find, HubError, numberIn, textOf, type Call } from '../http'

/** Cameras that people add. The hub reaches those at a private address that ask for a password. */
export function newCameras({ api, home, emit }: Hub) {
  async function reached(call: Call) {
    allow(call, 'installer')
    const { id } = find(home.integrations, call.req.param('id')!, 'Integration')
    const body = await bodyOf(call)
    const hostname = textOf(body, 'hostname')
    numberIn(body, 'port', 1, 65535)
    if (!/^(192\.168\.|10\.)|\.local$/.test(hostname)) {
      throw new HubError(504, `No camera answers at ${hostname}`)
    }
    if (!body.password) throw new HubError(400, 'The camera refuses this name and password')
    return { integrationId: id, body }
  }

  api.post('/integrations/:id/cameras/test', async (call) => {
    await reached(call)
    return call.json({ success: true })
  })

  api.post('/integrations/:id/cameras', async (call) => {
    const { integrationId, body } = await reached(call)
    const cameraName = textOf(body, 'name')
    const device = { ...cameraDevice(randomUUID(), cameraName), integrationId }
    home.devices.push(device)
    emit('device:created', device)
    const camera = {
      cameraId: device.id,
      cameraName,
      integrationId,
      deviceId: device.id,
      displayOrder: home.cameras.length,
      secret: body.secret === true,
      connected: true,
    }
    home.cameras.push(camera)
    emit('camera:created', camera)
    return call.json({ data: camera }, 201)
  })
}

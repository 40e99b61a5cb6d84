/*
 * Simulates setting up cameras. A submitted form first passes `checkConnection`, which throws
 * before anything is stored, and then `cameraFields`, which picks the fields to keep. A camera
 * added here exists twice, as an entry in `home.cameras` and as a device in `home.devices` with
 * the same id. Adding and deleting therefore handle both lists and send an event for each.
 */
import { randomUUID } from 'node:crypto'
import type { CameraForm } from '@/cameras/settings/editor/cameraForm'
import type { DiscoveredCamera, CameraWithSettings } from '@/cameras/settings/types'
import { camera as cameraDevice } from '../home/deviceBuilders'
import type { Hub } from '../hub'
import {
  allow,
  bodyOf,
  find,
  flagOf,
  HubError,
  numberIn,
  textOf,
  type RequestContext,
} from '../http'

/** Cameras that a search of the network finds, besides those that are already set up. */
const discoverableCameras: DiscoveredCamera[] = [
  {
    name: 'Terrace',
    hostname: '192.168.1.77',
    port: 80,
    manufacturer: 'Optica',
    model: 'Dome 4',
    serialNumber: 'OD4-20817',
  },
  {
    hostname: '192.168.1.78',
    port: 8080,
    manufacturer: 'Optica',
    model: 'Bullet 2',
    serialNumber: 'OB2-11402',
  },
]
/** This camera still has its factory password, which is its serial number. */
const cameraWithFactoryPassword = discoverableCameras[1]!

/**
 * Adds, tests, changes and deletes cameras. There is a simulated camera at every private address.
 * All of them accept any password, except `cameraWithFactoryPassword`. For a camera that is already
 * set up, the request may leave out the password.
 */
export function newCameras({ api, home, emit }: Hub) {
  // Checks the role, the address and the password in this order, and returns the body as a form. A
  // caller that changes a camera passes it as `existingCamera`; it then counts as known even if
  // the form contains a new address.
  async function checkConnection(call: RequestContext, existingCamera?: CameraWithSettings) {
    allow(call, 'installer')
    const body = await bodyOf(call)
    const hostname = textOf(body, 'hostname')
    const port = numberIn(body, 'port', 1, 65535)
    // Accepts a host that starts with one of the two address prefixes or ends in `.local`. So
    // `door.local` is reachable, while `camera.example.com` gets the 504.
    if (!/^(192\.168\.|10\.)|\.local$/.test(hostname)) {
      throw new HubError(504, `No camera answers at ${hostname}`)
    }
    const isKnown =
      existingCamera ??
      home.cameras.some((item) => item.hostname === hostname && item.port === port)
    // This is the password itself for ordinary cameras, so a missing or empty one counts as wrong
    // here. The next condition decides whether that matters.
    const isPasswordRight =
      hostname === cameraWithFactoryPassword.hostname
        ? body.password === cameraWithFactoryPassword.serialNumber
        : body.password
    // A missing password is forgiven if the camera is known. A password that was sent but is wrong
    // is refused for known cameras as well.
    if (!isPasswordRight && !(isKnown && !body.password)) {
      throw new HubError(400, 'The camera refuses this name and password')
    }
    return body as unknown as CameraForm
  }

  const integrationOf = (call: RequestContext) =>
    find(home.integrations, call.req.param('id')!, 'Integration').id

  /**
   * Converts the form to the fields that are stored and sent to clients. The password isn't one of
   * them.
   */
  const cameraFields = (form: CameraForm): Partial<CameraWithSettings> => ({
    cameraName: textOf({ ...form }, 'name'),
    hostname: form.hostname,
    port: form.port!,
    useHttps: form.use_https,
    username: form.username,
    merge_window_seconds: form.motion_event_merge_window_seconds,
    motionDetectionEnabled: form.motionDetectionEnabled,
    motionRecordingEnabled: form.motionRecordingEnabled,
    secret: flagOf({ ...form }, 'secret'),
  })

  api.post('/integrations/:id/cameras/discover', (call) => {
    // Called so that an unknown integration stops the request; the id isn't used.
    integrationOf(call)
    // Cameras that are already set up are reduced to host name and port, so their other fields
    // aren't part of the search result.
    const cameras = [
      ...discoverableCameras,
      ...home.cameras.map(({ hostname, port }) => ({ hostname, port })),
    ]
    return call.json({ cameras })
  })

  api.post('/integrations/:id/cameras/test', async (call) => {
    integrationOf(call)
    // Runs the same check as adding a camera but drops the form, so a test stores nothing.
    await checkConnection(call)
    return call.json({ success: true })
  })

  api.get('/integrations/:id/cameras', (call) => {
    const id = integrationOf(call)
    return call.json(home.cameras.filter(({ integrationId }) => integrationId === id))
  })

  api.post('/integrations/:id/cameras', async (call) => {
    const integrationId = integrationOf(call)
    const formFields = cameraFields(await checkConnection(call))
    // The device is built first because the camera takes both its `cameraId` and its `deviceId`
    // from it.
    const device = { ...cameraDevice(randomUUID(), formFields.cameraName!), integrationId }
    home.devices.push(device)
    // Sent before `camera:created`, so a client already knows the device when it receives the
    // camera that refers to it.
    emit('device:created', device)
    // `displayOrder` is read before the camera is added to the list: with four cameras present,
    // the new one gets 4. `cameraName` is repeated because `formFields` is a partial type, in
    // which the name is optional.
    const camera = {
      ...formFields,
      cameraId: device.id,
      cameraName: formFields.cameraName!,
      integrationId,
      deviceId: device.id,
      displayOrder: home.cameras.length,
      connected: true,
    }
    home.cameras.push(camera)
    emit('camera:created', camera)
    return call.json({ data: camera }, 201)
  })

  const cameraOf = (call: RequestContext): CameraWithSettings => {
    allow(call, 'installer')
    const camera = home.cameras.find(({ cameraId }) => cameraId === call.req.param('id'))
    if (!camera) throw new HubError(404, 'Camera not found')
    return camera
  }

  api.put('/cameras/:id', async (call) => {
    const camera = cameraOf(call)
    // The camera has to be looked up first, because passing it on is what allows a form without a
    // password.
    const changes = cameraFields(await checkConnection(call, camera))
    // `Object.assign` also copies undefined values. A field that the form leaves out is therefore
    // overwritten rather than kept, and the client has to send the complete form.
    Object.assign(camera, changes)
    emit('camera:updated', { cameraId: camera.cameraId, ...changes })
    return call.json({})
  })

  api.delete('/cameras/:id', (call) => {
    const camera = cameraOf(call)
    // The camera has just been found in this same list, with no `await` in between, so `indexOf`
    // can't return -1 and remove the wrong entry.
    home.cameras.splice(home.cameras.indexOf(camera), 1)
    emit('camera:deleted', { cameraId: camera.cameraId })
    // Searches by `deviceId`, since a camera's own id need not be that of its device. If there is
    // no such device, just the camera is deleted.
    const device = home.devices.find(({ id }) => id === camera.deviceId)
    if (device) {
      home.devices.splice(home.devices.indexOf(device), 1)
      emit('device:deleted', { id: device.id })
    }
    return call.json({})
  })
}

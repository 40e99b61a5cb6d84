/*
 * Serves the cameras to their viewers: lists, snapshots, movement, privacy blur and stream
 * addresses. The other camera modules are connected here and receive the lookup functions of this
 * one, so the rules for hidden and disconnected cameras hold in them too. All handlers work on the
 * same objects in `home.cameras`, change them in place and announce the change with an event. Two
 * timers run beside the requests: one ends a privacy blur that has run out, the other simulates
 * motion.
 */
import type { Camera, CameraOrderEntry, PtzMove } from '@/cameras/types'
import { doorphone } from '../calls/doorphone'
import { presets } from './presets'
import { recordings } from './recordings'
import { cameraStreams } from './streams'
import { drawSnapshot } from '../home/drawings/cameras'
import type { Hub } from '../hub'
import { allow, bodyOf, HubError, textOf, type RequestContext } from '../http'

const SECRET_PIN = '246810'
const MOTION_INTERVAL_MS = 20_000
/**
 * Shorter than the interval, so a simulated motion is over about 14 seconds before the next one
 * starts.
 */
const MOTION_MS = 6000

export function cameras(hub: Hub) {
  const { api, home } = hub

  // A hidden camera gives other users the same 404 as an id that doesn't exist, so the answer
  // doesn't reveal it.
  function cameraOf(call: RequestContext): Camera {
    const camera = home.cameras.find(({ cameraId }) => cameraId === call.req.param('id'))
    if (!camera || (camera.hidden && !isAdmin(call))) throw new HubError(404, 'Camera not found')
    return camera
  }

  // For requests that need an answer from the camera itself. The 404 of `cameraOf` comes before
  // the 503.
  function connectedCamera(call: RequestContext): Camera {
    const camera = cameraOf(call)
    if (!camera.connected) throw new HubError(503, 'The camera cannot be reached')
    return camera
  }

  function updateCamera(camera: Camera, changes: Partial<Camera>) {
    Object.assign(camera, changes)
    hub.emit('camera:updated', { cameraId: camera.cameraId, ...changes })
  }

  // Starts and ends the blur. With 5 minutes the end lies 300,000 ms ahead, while 0 switches the
  // blur off and sets the end to null. The timer below passes over cameras whose end is null, so
  // an expired blur is announced once and not every second.
  function setPrivacyBlur(camera: Camera, minutes: number) {
    const blurEnd = minutes ? new Date(Date.now() + minutes * 60_000).toISOString() : null
    Object.assign(camera, { privacyBlurActive: minutes > 0, privacyBlurUntil: blurEnd })
    const { cameraId, privacyBlurActive } = camera
    hub.emit('camera:privacy_blur', { cameraId, privacyBlurActive, minutes })
    return { privacyBlurActive, privacyBlurUntil: blurEnd }
  }

  api.get('/cameras', (call) => {
    // A user who isn't an administrator gets the list without hidden cameras, not an error, when
    // asking for them.
    const includeHidden = call.req.query('includeHidden') === 'true' && isAdmin(call)
    return call.json(home.cameras.filter(({ hidden }) => includeHidden || !hidden))
  })
  api.put('/cameras/order', async (call) => {
    allow(call)
    const { cameras: entries } = await bodyOf(call)
    if (!Array.isArray(entries)) throw new HubError(400, 'cameras is a list')
    // Ids that match no camera are skipped, and every match sends its own event. An entry without
    // `secret: true` resets that mark to false.
    for (const { cameraId, displayOrder, secret } of entries as CameraOrderEntry[]) {
      const camera = home.cameras.find((item) => item.cameraId === cameraId)
      if (camera)
        updateCamera(camera, { displayOrder: Number(displayOrder), secret: secret === true })
    }
    return call.json({})
  })
  api.get('/cameras/:id', (call) => call.json(cameraOf(call)))
  api.post('/system/secret-pin/verify', async (call) =>
    call.json({ valid: textOf(await bodyOf(call), 'pin') === SECRET_PIN }),
  )

  api.post('/cameras/:id/privacy-blur', async (call) => {
    allow(call)
    const minutes = (await bodyOf(call)).minutes
    // Zero has to pass, because it is how a client ends the blur early.
    if (typeof minutes !== 'number' || !(minutes >= 0)) throw new HubError(400, 'minutes is needed')
    return call.json(setPrivacyBlur(cameraOf(call), minutes))
  })
  api.get('/cameras/:id/snapshot', (call) => {
    const { cameraId, privacyBlurActive } = connectedCamera(call)
    // The picture is drawn for each request. Without `no-store`, a browser could go on showing an
    // unblurred picture after the blur has started.
    return call.body(new Uint8Array(drawSnapshot(cameraId, privacyBlurActive === true)), 200, {
      'Content-Type': 'image/png',
      'Cache-Control': 'no-store',
    })
  })
  recordings(hub, cameraOf)

  api.post('/cameras/:id/ptz/move', async (call) => {
    const move = (await bodyOf(call)) as unknown as PtzMove
    // All three parts are needed: `Math.abs(undefined)` is NaN, and NaN <= 1 is false. So x 0.5, y
    // 0, zoom 0 is accepted, but x 0.5 alone is refused.
    const isMove = [move.x, move.y, move.zoom].every((part) => Math.abs(part) <= 1)
    if (!connectedCamera(call).hasPtz || !isMove)
      throw new HubError(400, 'The camera cannot do this')
    return call.json({})
  })
  api.post('/cameras/:id/ptz/stop', (call) => {
    // Called for its checks; the camera it returns isn't needed.
    connectedCamera(call)
    return call.json({})
  })

  presets(hub, connectedCamera)

  // The doorphone and the endpoint below share this one object, so a visitor that is added to its
  // `visited` set shows up in the streams opened here.
  const streams = cameraStreams(hub)
  doorphone(hub, streams)
  api.get('/cameras/:id/go2rtc/endpoints', (call) => {
    // Each request creates a new address, even while the camera is disconnected. The stream server
    // checks the connection when the address is opened.
    const whepUrl = streams.addressFor(call, cameraOf(call))
    return call.json({ registered: true, endpoints: { whepUrl, iceServers: [] } })
  })
  api.get('/cameras/:id/go2rtc/status', (call) => {
    const { connected, cameraId } = cameraOf(call)
    return call.json({
      registered: true,
      producers: connected ? [{ url: `rtsp://${cameraId}` }] : [],
    })
  })
  api.post('/cameras/:id/go2rtc/reconnect', (call) => {
    updateCamera(cameraOf(call), { connected: true })
    return call.json({})
  })

  hub.every(1000, () => {
    for (const camera of home.cameras) {
      const { privacyBlurUntil: blurEnd } = camera
      if (blurEnd && Date.parse(blurEnd) <= Date.now()) setPrivacyBlur(camera, 0)
    }
  })
  // What follows runs just for simulated activity. Code that the hub needs in every case belongs
  // above this line.
  if (!hub.simulateActivity) return
  let motionCount = 0
  hub.every(MOTION_INTERVAL_MS, () => {
    // Takes the cameras in turn: with three of them the positions are 0, 1, 2, 0 and so on. An
    // empty list gives undefined. A camera that is disconnected or has no device still uses up its
    // turn, so that interval passes without motion.
    const camera = home.cameras[motionCount++ % home.cameras.length]
    if (!camera?.connected || !camera.deviceId) return
    const { deviceId } = camera
    home.setValue(deviceId, 'motion_detected', true)
    hub.after(MOTION_MS, () => home.setValue(deviceId, 'motion_detected', false))
  })
}

const isAdmin = (call: RequestContext) => call.get('user')?.role === 'admin'

/*
 * Registers the endpoints for camera settings and keeps what they receive at three levels.
 * Settings of one camera are written onto its object in `home.cameras` and announced to clients,
 * settings of an integration go into a map and into that integration's `config`, and the streaming
 * settings are a single value for the whole hub. The handlers that store a request's values check
 * them first, so a refused request leaves the stored state as it was.
 */
import type { CameraIntegrationSettings } from '@/cameras/settings/cameraSettings'
import type { StreamProfile } from '@/cameras/settings/editor/useStreamSettings'
import type { StreamingSettings } from '@/cameras/settings/streaming/streamingSettings'
import type { CameraWithSettings } from '@/cameras/settings/types'
import type { Hub } from '../hub'
import { allow, bodyOf, find, flagOf, HubError, numberIn, type RequestContext } from '../http'

const RECONNECT_MS = 2500

const profiles: StreamProfile[] = [
  {
    token: 'main',
    name: 'Main Stream',
    videoEncoding: 'H264',
    resolution: { width: 2560, height: 1440 },
    frameRateLimit: 25,
  },
  {
    token: 'sub',
    name: 'Sub Stream',
    videoEncoding: 'H264',
    resolution: { width: 640, height: 360 },
    frameRateLimit: 15,
  },
  { token: 'still', videoEncoding: 'JPEG', resolution: { width: 1280, height: 720 } },
]

/** The settings of a doorphone that are stored and sent to clients: all except the password. */
const doorphoneFields = [
  'sip_enabled',
  'sip_username',
  'sip_door_open_method',
  'sip_door_open_value',
  'sip_auto_answer',
]

/**
 * Stores how cameras stream, record and make calls. Some settings belong to one camera, others
 * apply to all.
 */
export function cameraSettings(hub: Hub) {
  const { api, home } = hub

  function cameraOf(call: RequestContext): CameraWithSettings {
    allow(call, 'installer')
    const camera = home.cameras.find(({ cameraId }) => cameraId === call.req.param('id'))
    if (!camera) throw new HubError(404, 'Camera not found')
    return camera
  }

  // Merges the changes into the stored camera and sends the same fields in the event, so anything
  // passed in here reaches clients. Fields that must stay on the hub have to be taken out before
  // the call.
  function updateCamera(camera: CameraWithSettings, changes: Partial<CameraWithSettings>) {
    Object.assign(camera, changes)
    hub.emit('camera:updated', { cameraId: camera.cameraId, ...changes })
  }

  api.post('/cameras/:id/reconnect', (call) => {
    const camera = cameraOf(call)
    // The request is answered at once. The camera counts as connected 2.5 seconds later, and
    // clients learn that from the event.
    hub.after(RECONNECT_MS, () => updateCamera(camera, { connected: true }))
    return call.json({})
  })

  api.get('/cameras/:id/profiles', (call) => {
    const { stream_profile, rtsp_transport } = cameraOf(call)
    // Until a profile has been chosen, the first one in the list, `main`, is reported as selected.
    // Its position in `profiles` therefore matters.
    const selectedProfile = stream_profile ?? profiles[0]!.token
    return call.json({ profiles, selectedProfile, rtspTransport: rtsp_transport ?? null })
  })
  api.put('/cameras/:id/stream-profile', async (call) => {
    const camera = cameraOf(call)
    // A field that is left out becomes null, and null is stored as well. A body with just
    // `stream_profile: 'sub'` therefore also resets `rtsp_transport`.
    const { stream_profile = null, rtsp_transport = null } = (await bodyOf(
      call,
    )) as CameraWithSettings & Record<string, unknown>
    const isKnown = !stream_profile || profiles.some(({ token }) => token === stream_profile)
    // For the transport, 'tcp' and null are accepted. Null means that no transport is set.
    if (!isKnown || !['tcp', null].includes(rtsp_transport)) {
      throw new HubError(400, 'The camera does not stream like this')
    }
    updateCamera(camera, { stream_profile, rtsp_transport })
    return call.json({})
  })

  api.patch('/intercom/cameras/:id/sip', async (call) => {
    const camera = cameraOf(call)
    const body = await bodyOf(call)
    const isOn = flagOf(body, 'sip_enabled')
    // Copies the listed fields that the body really contains. A field that is left out keeps its
    // stored value, and a password in the body is dropped at this point.
    const settings = Object.fromEntries(
      doorphoneFields.filter((name) => name in body).map((name) => [name, body[name]]),
    )
    // A name in the request takes precedence over the stored one, so a doorphone that already has
    // a name can be switched on without sending it again.
    const name = settings.sip_username ?? camera.sip_username
    if (isOn && !name) throw new HubError(400, 'A doorphone needs a user name')
    const address = isOn ? `sip:${String(name)}@${camera.hostname}:5060` : null
    updateCamera(camera, { ...settings, sip_contact_address: address })
    return call.json({})
  })

  // Keyed by integration id. There is no entry before the first PUT, and until then the GET
  // answers 404.
  const commonSettings = new Map<string, CameraIntegrationSettings>()
  api.get('/integrations/:id/camera-settings', (call) => {
    const { id } = find(home.integrations, call.req.param('id'), 'Integration')
    const settings = commonSettings.get(id)
    if (!settings) throw new HubError(404, 'Nothing has been set yet')
    return call.json(settings)
  })
  api.put('/integrations/:id/camera-settings', async (call) => {
    const integration = find(home.integrations, call.req.param('id'), 'Integration')
    const settings = await bodyOf(call)
    // The two calls are made for their range checks, and the numbers they return aren't used. They
    // have to come before anything is stored.
    numberIn(settings, 'max_storage_gb', 0, 100_000)
    numberIn(settings, 'recording_retention_days', 1, 3650)
    // The body replaces the previous entry as a whole. In `config` it is merged instead, so a
    // field that is missing from a later request disappears from the map but keeps its old value
    // in `config`.
    commonSettings.set(integration.id, settings as unknown as CameraIntegrationSettings)
    // Store the settings in the integration's configuration as well, because the form for a new
    // camera takes its defaults from there.
    integration.config = { ...integration.config, ...settings }
    return call.json({})
  })

  let streamingSettings: StreamingSettings | undefined
  api.get('/settings/streaming', (call) => {
    allow(call, 'installer')
    if (!streamingSettings) throw new HubError(404, 'Nothing has been set yet')
    return call.json(streamingSettings)
  })
  api.put('/settings/streaming', async (call) => {
    allow(call, 'installer')
    const settings = await bodyOf(call)
    numberIn(settings, 'maxBitrate', 500, 10_000)
    numberIn(settings, 'retentionDays', 1, 365)
    // Replaces the earlier settings completely, so the client has to send the full set each time.
    streamingSettings = settings as unknown as StreamingSettings
    return call.json({})
  })
}

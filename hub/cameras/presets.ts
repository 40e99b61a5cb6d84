/*
 * Keeps the presets of each camera in memory and serves them. The handlers reach a preset through
 * `presetsOf`, which goes through `movableCamera`, so an unknown camera (404), a disconnected one
 * (503) and one that can't move (400) are refused before a list is touched. `presetsOf` returns
 * the stored array and not a copy, and the handlers rely on that when they add, rename or remove
 * presets in place.
 */
import { randomUUID } from 'node:crypto'
import type { PtzPreset } from '@/cameras/dialog/ptz/presets'
import type { Camera } from '@/cameras/types'
import type { Hub } from '../hub'
import { allow, bodyOf, HubError, numberIn, textOf, type RequestContext } from '../http'

/**
 * The saved positions of a movable camera, and the command to centre it on a point of its picture.
 */
export function presets({ api }: Hub, connectedCamera: (call: RequestContext) => Camera) {
  const presetsByCamera = new Map<string, PtzPreset[]>()

  function movableCamera(call: RequestContext): Camera {
    const camera = connectedCamera(call)
    if (!camera.hasPtz) throw new HubError(400, 'The camera cannot do this')
    return camera
  }

  api.post('/cameras/:id/ptz/click-center', async (call) => {
    movableCamera(call)
    const body = await bodyOf(call)
    // Checks both coordinates against the range from -1 to 1. The returned numbers aren't used,
    // because the simulated picture doesn't move.
    for (const part of ['x', 'y']) numberIn(body, part, -1, 1)
    return call.json({})
  })

  function presetsOf(call: RequestContext): PtzPreset[] {
    const { cameraId } = movableCamera(call)
    // The three starting presets are created anew for each camera, so renaming one doesn't affect
    // another camera. After the last preset is deleted, the list is empty but not undefined, so
    // the starting presets don't come back.
    const cameraPresets = presetsByCamera.get(cameraId) ?? [
      { presetToken: 'home', presetName: 'Path to the door', isHome: true },
      { presetToken: '1', presetName: 'Street', isHome: false },
      { presetToken: '2', presetName: 'Parcel box', isHome: false },
    ]
    // Needed for the starting presets: if they weren't stored, a change that a handler makes to
    // the returned list would be lost with the next request.
    presetsByCamera.set(cameraId, cameraPresets)
    return cameraPresets
  }

  function presetOf(call: RequestContext): PtzPreset {
    const preset = presetsOf(call).find(
      ({ presetToken }) => presetToken === call.req.param('token'),
    )
    if (!preset) throw new HubError(404, 'Preset not found')
    return preset
  }

  api.get('/cameras/:id/ptz/presets', (call) =>
    call.json(presetsOf(call).filter(({ presetName }) => presetName)),
  )

  api.post('/cameras/:id/ptz/preset/:token', (call) => {
    // Makes sure that the preset exists, and otherwise answers 404. No position is stored or
    // changed.
    presetOf(call)
    return call.json({})
  })

  // The client needs two requests for a new preset: this one stores the position, and the next one
  // gives the preset a name. Presets without a name aren't listed.
  api.post('/cameras/:id/ptz/presets/save', async (call) => {
    allow(call, 'resident')
    const presetName = textOf(await bodyOf(call), 'presetName')
    // The name is used here just to refuse a duplicate before the position is saved. The new
    // preset gets its name from the second request, which refers to it by the returned token.
    if (presetsOf(call).some((preset) => preset.presetName === presetName)) {
      const details = `The camera has a preset "${presetName}"`
      return call.json({ error: 'Preset not saved', details }, 409)
    }
    const presetToken = randomUUID()
    presetsOf(call).push({ presetToken, presetName: '', isHome: false })
    return call.json({ presetToken })
  })

  api.post('/cameras/:id/ptz/presets', async (call) => {
    allow(call, 'resident')
    const body = await bodyOf(call)
    const [token, presetName] = [textOf(body, 'presetToken'), textOf(body, 'presetName')]
    const preset = presetsOf(call).find(({ presetToken }) => presetToken === token)
    if (!preset) throw new HubError(404, 'Preset not found')
    // Changes the stored object itself, so the list contains the new name at once. Because any
    // existing token is accepted, this request also renames older presets.
    Object.assign(preset, { presetName, isHome: body.isHome === true })
    return call.json(preset)
  })

  api.delete('/cameras/:id/ptz/presets/:token', (call) => {
    allow(call, 'resident')
    const presets = presetsOf(call)
    // `presetOf` searches the same stored array, so `indexOf` finds the very object it returns.
    // For an unknown token it throws before `splice` runs, and the list stays complete.
    presets.splice(presets.indexOf(presetOf(call)), 1)
    return call.json({})
  })
}

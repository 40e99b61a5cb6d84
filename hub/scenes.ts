/*
 * Lets clients read and replace the actions of a scene, run it, and give it a picture. The API
 * routes find the scene by the id in the path, and edits go through `change`, which updates the
 * shared scene object and then tells all clients. Runs that are requested here or by the internal
 * `scene` event both end in `home.runScene`. Pictures are held in memory, so they last no longer
 * than the process.
 */
import type { SceneAction } from '@/automation/scenes/types'
import { parseDeviceValue } from './devices'
import type { SentScene } from './home/home'
import type { Hub } from './hub'
import { allow, find, HubError, uploadedPicture, type RequestContext } from './http'

/** The actions, runs and pictures of scenes. The scenes themselves are served by `records.ts`. */
export function scenes({ api, files, home, emit, internalEvents }: Hub) {
  const pictures = new Map<string, File>()
  const sceneOf = (call: RequestContext) => find(home.scenes, call.req.param('id') ?? '', 'Scene')

  function change(scene: SentScene, changes: Partial<SentScene>) {
    Object.assign(scene, changes, { updatedAt: new Date().toISOString() })
    emit('scene:updated', scene)
  }

  // If the scene has been deleted or disabled, the event has no effect. A scene without an
  // `enabled` field counts as enabled.
  internalEvents.on('scene', (id) => {
    const scene = home.scenes.find((item) => item.id === id)
    if (scene && scene.enabled !== false) home.runScene(scene, 'routine')
  })

  api.get('/scenes/:id/actions', (call) => call.json(home.sceneActions.get(sceneOf(call).id) ?? []))
  api.put('/scenes/:id/actions', async (call) => {
    allow(call, 'installer')
    const scene = sceneOf(call)
    const list: unknown = await call.req.json().catch(() => null)
    if (!Array.isArray(list)) throw new HubError(400, 'A list of actions is expected')
    // All actions are parsed before the old list is replaced, so one invalid action refuses the
    // request and leaves the scene as it was.
    const actions = list.map(parseAction)
    home.sceneActions.set(scene.id, actions)
    change(scene, { actionCount: actions.length })
    emit('scene:actions:updated', { sceneId: scene.id })
    return call.json({ success: true })
  })

  /**
   * Returns an action whose target value has the type that the device expects. For example, an
   * option that was sent as text becomes a number again.
   */
  function parseAction(action: SceneAction | null, sortOrder: number): SceneAction {
    if (action?.actionType !== 'set_device_value') throw new HubError(400, 'Unknown action')
    const { valueId = '', targetValue } = action.config ?? {}
    const values = home.devices.flatMap((device) => device.values)
    const value = find(values, valueId, 'Value')
    // The position in the list sets `sortOrder`, whatever the client sent. A delay of "250"
    // becomes 250, and a missing or non-numeric one becomes 0.
    return {
      actionType: action.actionType,
      config: { valueId, targetValue: parseDeviceValue(value, targetValue) },
      delayMs: Number(action.delayMs) || 0,
      sortOrder,
    }
  }

  api.post('/scenes/:id/execute', (call) => {
    const scene = sceneOf(call)
    if (scene.enabled === false) throw new HubError(409, `${scene.sceneName} is disabled`)
    return call.json({ success: home.runScene(scene) })
  })
  api.get('/scenes/:id/executions', (call) => call.json(home.sceneRuns.get(sceneOf(call).id) ?? []))

  api.post('/scenes/:id/thumbnail', async (call) => {
    allow(call, 'installer')
    const scene = sceneOf(call)
    pictures.set(scene.id, await uploadedPicture(call))
    // The time in the query gives each upload a new URL, so browsers don't show the previous
    // picture from their cache.
    const thumbnailUrl = `/api/pictures/scenes/${scene.id}?${Date.now()}`
    change(scene, { thumbnailUrl })
    return call.json({ thumbnailUrl })
  })
  api.delete('/scenes/:id/thumbnail', (call) => {
    allow(call, 'installer')
    const scene = sceneOf(call)
    pictures.delete(scene.id)
    change(scene, { thumbnailUrl: null })
    return call.json({ success: true })
  })
  files.get('/pictures/scenes/:id', async (call) => {
    const picture = pictures.get(call.req.param('id'))
    if (!picture) throw new HubError(404, 'There is no picture')
    return call.body(await picture.arrayBuffer(), 200, { 'Content-Type': picture.type })
  })
}

import { Plane, Vector3 } from 'three'
import { ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { onSessionEnd } from '@/core/session'
import type { ModelMesh, ModelParts } from './modelParts'
import type { World } from './world'

export type BimSceneState = ReturnType<typeof createBimSceneState>

/** The state of one dashboard's 3D view. It is kept when the view's component is unmounted. */
export function createBimSceneState() {
  return {
    /**
     * Null until the view is first shown, and after its WebGL context was released for other
     * dashboards.
     */
    state: shallowRef<World | null>(null),
    modelLoaded: ref(false),
    modelLoading: ref(false),
    modelError: ref<string | null>(null),
    /** Identifies the loaded model, to notice when the hub has a newer one. */
    modelVersion: ref(''),
    modelMeshes: shallowRef<ModelMesh[]>([]),
    /**
     * Increases with every move of the camera. `ModelPins` watches it, to move the pins as well.
     */
    cameraSerial: ref(0),
    layerNames: shallowRef<string[]>([]),
    hiddenLayers: shallowRef<ReadonlySet<string>>(new Set()),
    modelBoundsY: shallowRef({ min: 0, max: 10 }),
    clipEnabled: ref(false),
    clipHeightY: ref(0),
    /** The plane of the section cut. It faces down, so everything above it is hidden. */
    clipPlane: new Plane(new Vector3(0, -1, 0), 0),
    groundMode: ref(false),
    timeOfDay: ref(12),
    pressedKeys: new Set<string>(),
    parts: null as ModelParts | null,
    latestLoad: latestWins(),
    /** The camera's position when the WebGL context was released. */
    lastView: null as { position: Vector3; target: Vector3 } | null,
  }
}

/**
 * Browsers allow only a few WebGL contexts, and drop the oldest one without warning. So the
 * contexts of older scenes are released before there are too many.
 */
const MAX_WEBGL_CONTEXTS = 4
/** The scenes by dashboard id. The scene that was shown last is at the end. */
const scenes = new Map<string, BimSceneState>()

export function getBimSceneState(dashboardId: string): BimSceneState {
  const scene = scenes.get(dashboardId) ?? createBimSceneState()
  scenes.delete(dashboardId)
  scenes.set(dashboardId, scene)
  const activeScenes = [...scenes.values()].filter(({ state }) => state.value)
  for (const oldest of activeScenes
    .filter((one) => one !== scene)
    .slice(0, 1 - MAX_WEBGL_CONTEXTS)) {
    releaseGraphics(oldest)
  }
  return scene
}

export function dropBimSceneState(dashboardId: string) {
  const scene = scenes.get(dashboardId)
  if (scene) releaseGraphics(scene)
  scenes.delete(dashboardId)
}

/**
 * Releases a scene's WebGL context and its model. The camera's position and the other settings are
 * kept, for when the user opens the dashboard again.
 */
function releaseGraphics(scene: BimSceneState) {
  const world = scene.state.value
  if (!world) return
  scene.latestLoad.drop()
  scene.pressedKeys.clear()
  if (scene.modelLoaded.value) {
    scene.lastView = {
      position: world.camera.position.clone(),
      target: world.controls.target.clone(),
    }
  }
  scene.parts?.dispose()
  scene.parts = null
  scene.modelMeshes.value = []
  scene.layerNames.value = []
  scene.modelLoaded.value = scene.modelLoading.value = false
  scene.state.value = null
  world.dispose()
}

onSessionEnd(() => [...scenes.keys()].forEach(dropBimSceneState))

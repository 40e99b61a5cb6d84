import { Plane, Vector3 } from 'three'
import { ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { onSessionEnd } from '@/core/session'
import type { ModelMesh, ModelParts } from './modelParts'
import type { World } from './world'

export type BimSceneState = ReturnType<typeof createBimSceneState>

/** What one dashboard's view of its building is made of. It outlives the screen that shows it. */
export function createBimSceneState() {
  return {
    /** None before the first show, and while the graphics are given to other dashboards. */
    state: shallowRef<World | null>(null),
    modelLoaded: ref(false),
    modelLoading: ref(false),
    modelError: ref<string | null>(null),
    /** Tells the loaded model from a newer one. */
    modelVersion: ref(''),
    modelMeshes: shallowRef<ModelMesh[]>([]),
    /** Grows with every move of the camera. */
    cameraSerial: ref(0),
    layerNames: shallowRef<string[]>([]),
    hiddenLayers: shallowRef<ReadonlySet<string>>(new Set()),
    modelBoundsY: shallowRef({ min: 0, max: 10 }),
    clipEnabled: ref(false),
    clipHeightY: ref(0),
    /** Looks down: what lies above it is cut away. */
    clipPlane: new Plane(new Vector3(0, -1, 0), 0),
    groundMode: ref(false),
    timeOfDay: ref(12),
    pressedKeys: new Set<string>(),
    parts: null as ModelParts | null,
    loads: latestWins(),
    /** Where the camera stood when the graphics were given away. */
    lastView: null as { position: Vector3; target: Vector3 } | null,
  }
}

/** A browser gives out few graphics contexts, and takes the oldest away without asking. */
const MOST_WORLDS = 4
/** The one that was shown last comes last. */
const scenes = new Map<string, BimSceneState>()

export function getBimSceneState(dashboardId: string): BimSceneState {
  const scene = scenes.get(dashboardId) ?? createBimSceneState()
  scenes.delete(dashboardId)
  scenes.set(dashboardId, scene)
  const withGraphics = [...scenes.values()].filter(({ state }) => state.value)
  for (const oldest of withGraphics.filter((one) => one !== scene).slice(0, 1 - MOST_WORLDS)) {
    putAway(oldest)
  }
  return scene
}

export function dropBimSceneState(dashboardId: string) {
  const scene = scenes.get(dashboardId)
  if (scene) putAway(scene)
  scenes.delete(dashboardId)
}

/** Gives the graphics back. The settings stay, for the next time that the model is loaded. */
function putAway(scene: BimSceneState) {
  const world = scene.state.value
  if (!world) return
  scene.loads.drop()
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

import {
  AmbientLight,
  DirectionalLight,
  HemisphereLight,
  ACESFilmicToneMapping,
  PCFShadowMap,
  PerspectiveCamera,
  Raycaster,
  Scene,
  WebGLRenderer,
} from 'three'
import { OrbitControls } from 'three/examples/jsm/controls/OrbitControls.js'
import { createSky } from './sky'

/** More pixels than that nobody sees, but every tablet feels them. */
const MOST_PIXEL_RATIO = 2
const SHADOW_PIXELS = 2048
const EXPOSURE = 2.2
/** How much is in view one metre ahead: 60 degrees from top to bottom, and at least 45 across. */
const HALF_HEIGHT = Math.tan(Math.PI / 6)
const LEAST_HALF_WIDTH = Math.tan(Math.PI / 8)

export type World = ReturnType<typeof createWorld>

/** An empty scene with its camera and its light. Raises where the browser gives no graphics. */
export function createWorld() {
  const renderer = new WebGLRenderer({ antialias: true })
  renderer.setPixelRatio(Math.min(window.devicePixelRatio, MOST_PIXEL_RATIO))
  renderer.localClippingEnabled = true
  renderer.toneMapping = ACESFilmicToneMapping
  renderer.toneMappingExposure = EXPOSURE
  renderer.shadowMap.enabled = true
  renderer.shadowMap.type = PCFShadowMap
  // The house stands still: shadows are drawn when the light or what it falls on has changed.
  renderer.shadowMap.autoUpdate = false

  const sky = createSky()
  const scene = new Scene()
  scene.background = sky.texture

  const camera = new PerspectiveCamera(60, 1, 0.1, 5000)
  camera.position.set(15, 15, 15)
  const controls = new OrbitControls(camera, renderer.domElement)
  controls.enableDamping = true
  controls.dampingFactor = 0.08
  controls.screenSpacePanning = true
  controls.minDistance = 0.5
  controls.maxDistance = 2000
  controls.update()

  const ambient = new AmbientLight('#ffffff')
  const hemi = new HemisphereLight('#87ceeb', '#7cba7c', 0.4)
  const sun = new DirectionalLight()
  sun.castShadow = true
  sun.shadow.mapSize.set(SHADOW_PIXELS, SHADOW_PIXELS)
  sun.shadow.normalBias = 0.03
  scene.add(ambient, hemi, sun, sun.target)

  function resize(width: number, height: number) {
    camera.aspect = width / height
    // Upright screens see more above and below, rather than a strip of the house.
    const halfHeight = Math.max(HALF_HEIGHT, LEAST_HALF_WIDTH / camera.aspect)
    camera.fov = (2 * Math.atan(halfHeight) * 180) / Math.PI
    camera.updateProjectionMatrix()
    renderer.setSize(width, height)
  }

  function dispose() {
    controls.dispose()
    sun.dispose()
    sky.texture.dispose()
    renderer.dispose()
    // Disposing frees what the scene holds; the context itself would wait for the garbage collector.
    renderer.forceContextLoss()
    renderer.domElement.remove()
  }

  return {
    scene,
    camera,
    renderer,
    controls,
    raycaster: new Raycaster(),
    sky,
    sun,
    hemi,
    ambient,
    resize,
    dispose,
  }
}

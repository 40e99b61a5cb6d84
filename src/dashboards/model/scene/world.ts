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

/**
 * Upper limit for the device pixel ratio. More pixels would make no visible difference, but slow
 * down every tablet.
 */
const MAX_PIXEL_RATIO = 2
const SHADOW_PIXELS = 2048
const EXPOSURE = 2.2
/**
 * What the camera sees at a distance of one metre, measured in metres from the middle of the
 * picture. `HALF_HEIGHT` is for 60 degrees from top to bottom, `MIN_HALF_WIDTH` for the 45 degrees
 * from left to right that are visible on any screen.
 */
const HALF_HEIGHT = Math.tan(Math.PI / 6)
const MIN_HALF_WIDTH = Math.tan(Math.PI / 8)

export type World = ReturnType<typeof createWorld>

/** Creates an empty scene with a camera and lights. Throws if the browser has no WebGL. */
export function createWorld() {
  const renderer = new WebGLRenderer({ antialias: true })
  renderer.setPixelRatio(Math.min(window.devicePixelRatio, MAX_PIXEL_RATIO))
  renderer.localClippingEnabled = true
  renderer.toneMapping = ACESFilmicToneMapping
  renderer.toneMappingExposure = EXPOSURE
  renderer.shadowMap.enabled = true
  renderer.shadowMap.type = PCFShadowMap
  // The house doesn't move, so shadows are only drawn again on request (`needsUpdate`).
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
    // On a portrait screen, 60 degrees from top to bottom would show only a narrow strip of the
    // house. So the camera's angle is larger on such a screen.
    const halfHeight = Math.max(HALF_HEIGHT, MIN_HALF_WIDTH / camera.aspect)
    camera.fov = (2 * Math.atan(halfHeight) * 180) / Math.PI
    camera.updateProjectionMatrix()
    renderer.setSize(width, height)
  }

  function dispose() {
    controls.dispose()
    sun.dispose()
    sky.texture.dispose()
    renderer.dispose()
    // Release the WebGL context immediately, because browsers allow only a few. `dispose` only
    // frees the scene's memory, and the context would stay until the next garbage collection.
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

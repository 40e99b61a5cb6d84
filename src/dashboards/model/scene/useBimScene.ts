import { Box3, Frustum, Matrix4, Vector3, type Vector3Like } from 'three'
import { onBeforeUnmount } from 'vue'
import { daylightAt } from './daylight'
import { createRenderLoop } from './renderLoop'
import { listenForCameraInput } from './listenForCameraInput'
import { moveByKeys, startFlight, stepBack } from './cameraMoves'
import { pickSurface } from './pick'
import { dropBimSceneState, getBimSceneState } from './sceneState'
import { useModelFile } from './useModelFile'
import { createWorld, type World } from './world'

const NO_GRAPHICS = "This device can't display 3D graphics"

export type BimScene = ReturnType<typeof useBimScene>

/**
 * The 3D view of one dashboard's building. When its component is unmounted, the scene is kept, and
 * shown again as the user left it. Meanwhile nothing is drawn.
 */
export function useBimScene(dashboardId: string, container: () => HTMLElement | null) {
  const sceneState = getBimSceneState(dashboardId)
  const { state, modelMeshes, clipEnabled, clipHeightY, clipPlane, pressedKeys } = sceneState
  let flight: (() => boolean) | undefined
  let removeView: (() => void) | undefined

  const renderLoop = createRenderLoop((seconds) => {
    const world = state.value
    if (!world || !removeView) return false
    if (pressedKeys.size > 0) moveByKeys(world, pressedKeys, seconds)
    if (flight && !flight()) flight = undefined
    const isGliding = world.controls.update()
    world.renderer.render(world.scene, world.camera)
    return isGliding || flight !== undefined || pressedKeys.size > 0
  })

  function init() {
    const box = container()
    if (!box) return
    try {
      state.value ??= createWorld()
    } catch (error) {
      console.error('[useBimScene] No graphics:', error)
      sceneState.modelError.value = NO_GRAPHICS
      return
    }
    attach(state.value, box)
    applySunTime(sceneState.timeOfDay.value)
    refreshBottomColor()
    resize()
  }

  function attach(world: World, box: HTMLElement) {
    const { controls, renderer } = world
    const onChange = () => onCameraMoved(world)
    /**
     * Stops the camera's flight to another position. Otherwise, when the user begins to drag the
     * model, the flight would go on and move the camera as well.
     */
    const endFlight = () => (flight = undefined)
    controls.addEventListener('change', onChange)
    controls.addEventListener('start', endFlight)
    const stopListening = listenForCameraInput(world, sceneState, renderLoop.wake)
    // Browsers may drop the WebGL context of a page in the background. When the context is
    // restored, it is empty, so the scene has to be drawn again.
    renderer.domElement.addEventListener('webglcontextrestored', redrawAll)
    box.append(renderer.domElement)
    removeView = () => {
      removeView = undefined
      renderLoop.stop()
      endFlight()
      stopListening()
      controls.removeEventListener('change', onChange)
      controls.removeEventListener('start', endFlight)
      renderer.domElement.removeEventListener('webglcontextrestored', redrawAll)
      renderer.domElement.remove()
    }
  }

  /**
   * Called when the camera has moved. The camera's matrix is updated at once, because the pins need
   * it before the next frame is drawn.
   */
  function onCameraMoved({ camera }: World) {
    camera.updateMatrixWorld()
    sceneState.cameraSerial.value++
    renderLoop.wake()
  }

  /** Draws the next frame with new shadows. */
  function redrawAll() {
    if (!state.value) return
    state.value.renderer.shadowMap.needsUpdate = true
    renderLoop.wake()
  }

  function resize() {
    const box = container()
    const world = state.value
    if (!box?.clientWidth || !box.clientHeight || !world) return
    world.resize(box.clientWidth, box.clientHeight)
    onCameraMoved(world)
  }

  function refreshBottomColor() {
    state.value?.sky.refreshBottom()
    renderLoop.wake()
  }

  function applySunTime(hour: number) {
    const world = state.value
    if (!world) return
    sceneState.timeOfDay.value = hour
    const light = daylightAt(hour)
    world.sun.position.copy(light.sunPosition)
    world.sun.color.copy(light.sun)
    world.sun.intensity = light.sunIntensity
    world.hemi.color.copy(light.hemiSky)
    world.hemi.groundColor.copy(light.hemiGround)
    world.ambient.intensity = light.ambientIntensity
    world.sky.setTop(light.sky)
    fitShadow()
  }

  /**
   * Fits the shadow map to the building, so that none of its pixels are wasted on the surroundings.
   */
  function fitShadow() {
    const box = boundsOfModel()
    const world = state.value
    if (box && world) {
      const { sun } = world
      const reach = 0.85 * longestSide(box)
      box.getCenter(sun.target.position)
      const shadowCamera = sun.shadow.camera
      shadowCamera.left = shadowCamera.bottom = -reach
      shadowCamera.right = shadowCamera.top = reach
      shadowCamera.near = 1
      shadowCamera.far = sun.position.length() + 2 * reach
      shadowCamera.updateProjectionMatrix()
    }
    redrawAll()
  }

  function boundsOfModel(): Box3 | null {
    const box = new Box3()
    for (const mesh of modelMeshes.value) box.expandByObject(mesh)
    return box.isEmpty() ? null : box
  }

  function setLayerVisible(name: string, visible: boolean) {
    sceneState.parts?.setLayerVisible(name, visible)
    const hidden = new Set(sceneState.hiddenLayers.value)
    if (visible) hidden.delete(name)
    else hidden.add(name)
    sceneState.hiddenLayers.value = hidden
    redrawAll()
  }

  function setClipHeight(height: number) {
    if (!state.value) return
    clipPlane.constant = clipHeightY.value = height
    setClipping(true)
  }

  function setClipping(enabled: boolean) {
    clipEnabled.value = enabled
    sceneState.parts?.cut(enabled ? [clipPlane] : [])
    redrawAll()
  }

  function flyTo(position: Vector3Like, target: Vector3Like, duration = 800) {
    if (!state.value) return
    const isCalm = window.matchMedia('(prefers-reduced-motion: reduce)').matches
    flight = startFlight(state.value, position, target, isCalm ? 0 : duration)
    renderLoop.wake()
  }

  /** Brings the whole model into view. */
  function fit() {
    const box = boundsOfModel()
    if (!box) return
    const { position, target } = overview(box)
    flyTo(position, target)
  }

  /**
   * True if any part of the model is visible from this camera position, or if no model is loaded
   * yet.
   */
  function showsModel(
    position: Vector3Like,
    target: Vector3Like,
    { cutAt = Infinity, hidden = [] }: { cutAt?: number; hidden?: readonly string[] },
  ) {
    if (!state.value || !sceneState.parts || !sceneState.modelLoaded.value) return true
    const eye = state.value.camera.clone()
    eye.position.copy(position)
    eye.lookAt(target.x, target.y, target.z)
    eye.updateMatrixWorld()
    const viewProjection = new Matrix4().multiplyMatrices(
      eye.projectionMatrix,
      eye.matrixWorldInverse,
    )
    return sceneState.parts.isInView(
      new Frustum().setFromProjectionMatrix(viewProjection),
      cutAt,
      hidden,
    )
  }

  /**
   * Forgets the camera position and the section cut before another building is loaded, because they
   * don't fit the new building.
   */
  function forgetView() {
    sceneState.lastView = null
    setClipping(false)
  }

  function exitGroundMode() {
    sceneState.groundMode.value = false
    if (state.value) stepBack(state.value)
  }

  function raycastFromPointer(event: { clientX: number; clientY: number }) {
    const box = container()
    if (!box || !state.value || modelMeshes.value.length === 0) return undefined
    return pickSurface(state.value, event, box, modelMeshes.value)
  }

  const { loadIfcFromUrl, stopLoading } = useModelFile(sceneState, (box) => {
    const world = state.value
    if (!world) return
    const { position, target } = sceneState.lastView ?? overview(box)
    sceneState.lastView = null
    const { camera, controls } = world
    controls.target.copy(target)
    camera.position.copy(position)
    camera.near = longestSide(box) * 0.001
    camera.far = longestSide(box) * 100
    camera.updateProjectionMatrix()
    controls.update()
    fitShadow()
  })

  function detach() {
    stopLoading()
    removeView?.()
  }
  onBeforeUnmount(detach)

  function dispose() {
    detach()
    dropBimSceneState(dashboardId)
  }

  const { parts: _, latestLoad: _latestLoad, lastView, ...values } = sceneState
  return {
    ...values,
    /**
     * True if the user has seen this building before. The view then stays as the user left it.
     * Otherwise it begins with the first saved view.
     */
    wasSeenBefore: sceneState.modelLoaded.value || lastView !== null,
    init,
    resize,
    loadIfcFromUrl,
    setLayerVisible,
    setClipHeight,
    disableClip: () => setClipping(false),
    flyTo,
    fit,
    showsModel,
    forgetView,
    exitGroundMode,
    applySunTime,
    refreshBottomColor,
    raycastFromPointer,
    dispose,
  }
}

function longestSide(box: Box3) {
  const { x, y, z } = box.getSize(new Vector3())
  return Math.max(x, y, z) || 20
}

function overview(box: Box3) {
  const target = box.getCenter(new Vector3())
  const reach = longestSide(box)
  const position = target.clone().add(new Vector3(reach, 0.8 * reach, reach))
  return { position, target }
}

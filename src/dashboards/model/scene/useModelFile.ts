/*
 * Clears the old model, fetches and reads the new one, and publishes its meshes, layers and height
 * in the scene state before `onShown` places the camera. If that fails, an error message and a box
 * take the model's place. Loads can overlap, so each one asks after waiting whether it is still
 * the latest.
 */
import { Box3 } from 'three'
import { httpFetch } from '@/core/transport'
import { readIfc } from './ifcReader'
import { ModelParts } from './modelParts'
import type { BimSceneState } from './sceneState'

/** Loads a model file into the scene. `onShown` is called with the model's bounding box. */
export function useModelFile(sceneState: BimSceneState, onShown: (bounds: Box3) => void) {
  const { state, modelLoaded, modelLoading, modelError, hiddenLayers, latestLoad } = sceneState

  async function loadIfcFromUrl(url: string): Promise<void> {
    if (!state.value) return
    const isLatest = latestLoad()
    modelLoading.value = true
    modelLoaded.value = false
    modelError.value = null
    showParts(null)
    const parts = new ModelParts(sceneState.clipEnabled.value ? [sceneState.clipPlane] : [])
    try {
      const file = await fetchModel(url)
      if (isLatest()) await readIfc(file, isLatest, (part) => parts.add(part))
      // An outdated load frees only its own parts. It leaves `modelLoading` alone, because a newer
      // load may have set it.
      if (!isLatest()) return parts.dispose()
      parts.build()
      if (parts.meshes.length === 0) throw new Error('IFC file contained no geometry')
      showParts(parts)
      const bounds = new Box3().setFromObject(parts.group)
      sceneState.modelBoundsY.value = { min: bounds.min.y, max: bounds.max.y }
      // Without a cut, the height starts at the model's top, where a cut would hide nothing yet.
      if (!sceneState.clipEnabled.value) sceneState.clipHeightY.value = bounds.max.y
      modelLoaded.value = true
      onShown(bounds)
    } catch (error) {
      parts.dispose()
      if (!isLatest()) return
      console.error('[useBimScene] IFC load error:', error)
      modelError.value = (error as Error).message || 'Failed to load IFC model'
      showPlaceholder()
    }
    modelLoading.value = false
  }

  function showParts(parts: ModelParts | null) {
    sceneState.parts?.dispose()
    sceneState.parts = parts
    sceneState.modelMeshes.value = parts?.meshes ?? []
    sceneState.layerNames.value = parts?.layerNames ?? []
    // New meshes start with all layers visible, so the user's hidden layers are hidden again.
    // Names that this model lacks have no effect.
    for (const name of hiddenLayers.value) parts?.setLayerVisible(name, false)
    if (parts) state.value?.scene.add(parts.group)
  }

  function showPlaceholder() {
    const world = state.value
    if (!world) return
    // No planes are passed, so an active section cut doesn't hide part of the box.
    const parts = new ModelParts([])
    parts.addPlaceholder()
    parts.build()
    showParts(parts)
    world.controls.target.set(0, 1.5, 0)
    world.camera.position.set(18, 12, 18)
    world.controls.update()
  }

  // The load that is still running finds itself outdated at its next check and disposes of its
  // parts.
  function stopLoading() {
    if (!modelLoading.value) return
    latestLoad.drop()
    modelLoading.value = false
  }

  return { loadIfcFromUrl, stopLoading }
}

/**
 * The request has no credentials, because the hub serves the file to everybody in the home's
 * network.
 */
async function fetchModel(url: string): Promise<Uint8Array> {
  const response = await httpFetch(url, {})
  // A status such as 404 doesn't reject the request by itself. Throwing here leads to the message
  // and the box.
  if (!response.ok) throw new Error(`HTTP ${response.status}: ${response.statusText}`)
  return new Uint8Array(await response.arrayBuffer())
}

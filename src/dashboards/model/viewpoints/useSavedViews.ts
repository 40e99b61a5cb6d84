/*
 * Connects the list of saved views with the 3D scene: saving reads the camera, the cut, the hidden
 * layers and the ground mode from the scene, and applying a view sets them again. Requests go
 * through `useBimViewpoints`, whose `error` becomes a toast after saving and deleting, but not
 * after `load`. `applyFirst` uses the list as it is at that moment, so `load` has to finish before
 * it.
 */
import { useToast } from '@/shell/useToast'
import { confirmDialog } from '@/ui/confirmDialog'
import type { BimScene } from '../scene/useBimScene'
import { useBimViewpoints, type Viewpoint } from './useBimViewpoints'

export function useSavedViews(dashboardId: () => string, scene: BimScene) {
  const { viewpoints, error, load, create, remove } = useBimViewpoints(dashboardId)
  const toast = useToast()

  function apply({ cameraPosition, cameraTarget, settings }: Viewpoint) {
    // Set before the return below, so a view without settings also ends ground mode.
    scene.groundMode.value = settings?.groundMode === true
    scene.flyTo(cameraPosition, cameraTarget)
    if (!settings) return
    const { clipEnabled, clipHeightY, hiddenLayers } = settings
    // A cut at height 0 is valid, so the type is checked and not whether the value is truthy.
    if (clipEnabled && typeof clipHeightY === 'number') scene.setClipHeight(clipHeightY)
    else scene.disableClip()
    if (!Array.isArray(hiddenLayers)) return
    for (const name of scene.layerNames.value) {
      // A layer that the view doesn't name becomes visible.
      scene.setLayerVisible(name, !hiddenLayers.includes(name))
    }
  }

  /**
   * Shows the first saved view, unless it would show no part of this building. That happens if the
   * view was saved for an earlier model.
   */
  function applyFirst() {
    const first = viewpoints.value[0]
    if (!first) return
    const { clipEnabled, clipHeightY, hiddenLayers } = first.settings ?? {}
    const isVisible = scene.showsModel(first.cameraPosition, first.cameraTarget, {
      cutAt: clipEnabled ? (clipHeightY ?? undefined) : undefined,
      hidden: Array.isArray(hiddenLayers) ? hiddenLayers : undefined,
    })
    if (isVisible) apply(first)
  }

  async function save(name: string) {
    const world = scene.state.value
    if (!world) return
    const copyPoint = ({ x, y, z }: { x: number; y: number; z: number }) => ({ x, y, z })
    const clipEnabled = scene.clipEnabled.value
    await create({
      name,
      cameraPosition: copyPoint(world.camera.position),
      cameraTarget: copyPoint(world.controls.target),
      cameraUp: copyPoint(world.camera.up),
      settings: {
        clipEnabled,
        clipHeightY: clipEnabled ? scene.clipHeightY.value : null,
        hiddenLayers: [...scene.hiddenLayers.value],
        groundMode: scene.groundMode.value,
      },
    })
    // `create` also returns null if the hub sends no record, so only `error` tells a failure.
    if (error.value) toast.error(error.value)
  }

  async function askToRemove({ id, name }: Viewpoint) {
    const isSure = await confirmDialog({
      title: `Delete "${name}"?`,
      confirmLabel: 'Delete',
      danger: true,
    })
    if (!isSure) return
    await remove(id)
    if (error.value) toast.error(error.value)
  }

  return { viewpoints, load, apply, applyFirst, save, remove: askToRemove }
}

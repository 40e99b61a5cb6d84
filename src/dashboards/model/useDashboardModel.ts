import { computed, ref } from 'vue'
import { latestWins } from '@/core/async'
import { hubFileUrl } from '@/core/hubFileUrl'
import { readModel } from './modelFiles'
import type { BimScene } from './scene/useBimScene'

/** Loads the dashboard's newest model from the hub into the scene, unless it is there already. */
export function useDashboardModel(dashboardId: () => string, scene: BimScene) {
  const { modelLoaded, modelLoading, modelError, modelVersion } = scene
  const isReadingModel = ref(false)
  const latest = latestWins()

  async function load() {
    const isLatest = latest()
    isReadingModel.value = true
    try {
      const newest = await readModel(dashboardId())
      if (!isLatest()) return
      const url = hubFileUrl(newest?.modelUrl)?.href
      // The query may contain a token, which changes although the model is the same.
      const version = JSON.stringify({ ...newest, modelUrl: url?.replace(/\?.*/, '') })
      if (!url || (modelLoaded.value && modelVersion.value === version)) return
      if (modelVersion.value && modelVersion.value !== version) scene.forgetView()
      modelVersion.value = version
      await scene.loadIfcFromUrl(url)
    } catch (error) {
      console.error('[BimLayout] Failed to load BIM models:', error)
      if (isLatest() && !modelLoaded.value) modelError.value = (error as Error).message
    } finally {
      if (isLatest()) isReadingModel.value = false
    }
  }

  return {
    busy: computed(() => modelLoading.value || (isReadingModel.value && !modelLoaded.value)),
    load,
  }
}

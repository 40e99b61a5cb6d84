import { computed, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { apiJson } from '@/core/transport'
import { hubFileUrl } from '@/shell/pictures'
import type { BimScene } from './scene/useBimScene'

interface BimModel {
  modelUrl?: string | null
}

/** Keeps the scene at the newest model that the hub has for the dashboard. */
export function useDashboardModel(dashboardId: () => string, scene: BimScene) {
  const { modelLoaded, modelLoading, modelError, modelVersion } = scene
  const asking = ref(false)
  const asks = latestWins()

  async function load() {
    const isLatest = asks()
    asking.value = true
    try {
      const list = await apiJson<BimModel[] | null>(
        apiPath`/dashboards/${dashboardId()}/bim-models`,
      )
      if (!isLatest()) return
      const newest = list?.[0]
      const url = hubFileUrl(newest?.modelUrl)
      const version = JSON.stringify(newest)
      if (!url || (modelLoaded.value && modelVersion.value === version)) return
      modelVersion.value = version
      await scene.loadIfcFromUrl(url)
    } catch (error) {
      console.error('[BimLayout] Failed to load BIM models:', error)
      if (isLatest() && !modelLoaded.value) modelError.value = (error as Error).message
    } finally {
      if (isLatest()) asking.value = false
    }
  }

  return { busy: computed(() => modelLoading.value || (asking.value && !modelLoaded.value)), load }
}

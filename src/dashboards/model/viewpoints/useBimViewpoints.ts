import { ref, shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { createOnce } from '@/core/createOnce'
import { onHubConnect } from '@/core/hubEvents'
import { apiDelete, apiJson, apiSend, nullIfNoRecord } from '@/core/transport'
import type { Point3d } from '../placement'

export interface ViewpointSettings {
  clipEnabled: boolean
  /** Null if nothing is cut away. */
  clipHeightY: number | null
  hiddenLayers: string[]
  groundMode: boolean
}

/** A saved view of a building. */
export interface Viewpoint {
  id: string
  name: string
  icon?: string | null
  cameraPosition: Point3d
  cameraTarget: Point3d
  cameraUp: Point3d
  settings?: Partial<ViewpointSettings> | null
  sortOrder: number
}

type NewViewpoint = Omit<Viewpoint, 'id' | 'sortOrder'>

/**
 * The saved views of one dashboard. If a request fails, the reason is in `error`, and the list
 * stays as it was.
 */
export function useBimViewpoints(dashboardId: () => string) {
  const viewpoints = shallowRef<Viewpoint[]>([])
  const loading = ref(false)
  const error = ref<string | null>(null)

  let hasLoadFailed = false

  async function attempt<T>(fallbackText: string, run: () => Promise<T>): Promise<T | null> {
    error.value = null
    try {
      return await run()
    } catch (reason) {
      error.value = (reason as Error).message || fallbackText
      return null
    }
  }

  const path = () => apiPath`/dashboards/${dashboardId()}/viewpoints`
  async function read(): Promise<Viewpoint[] | undefined> {
    const list = await apiJson<unknown>(path())
    return Array.isArray(list) ? list.filter(isViewpoint) : undefined
  }

  async function load() {
    loading.value = true
    const list = await attempt('Failed to load viewpoints', read)
    hasLoadFailed = error.value !== null
    if (list) viewpoints.value = list
    loading.value = false
  }

  const add = createOnce<Omit<Viewpoint, 'id'>, Viewpoint>({
    existing: () => viewpoints.value,
    read,
    create: (view) => apiSend('POST', path(), view),
  })

  async function create(draft: NewViewpoint): Promise<Viewpoint | null> {
    return attempt('Failed to create viewpoint', async () => {
      const created = nullIfNoRecord(await add({ ...draft, sortOrder: viewpoints.value.length }))
      // Some hubs respond only "OK", so load the list to show the new view.
      if (created) viewpoints.value = [...viewpoints.value, created]
      else await load()
      return created
    })
  }

  async function remove(id: string): Promise<boolean> {
    const isRemoved = await attempt('Failed to delete viewpoint', async () => {
      await apiDelete(apiPath`/dashboards/${dashboardId()}/viewpoints/${id}`)
      viewpoints.value = viewpoints.value.filter((viewpoint) => viewpoint.id !== id)
      return true
    })
    return isRemoved ?? false
  }

  onHubConnect(() => {
    if (hasLoadFailed) void load()
  })

  return { viewpoints, loading, error, load, create, remove }
}

/** False for an incomplete record without a camera position or target. */
const isViewpoint = (value: Partial<Viewpoint> | null): value is Viewpoint =>
  Boolean(value?.id && value.cameraPosition && value.cameraTarget)

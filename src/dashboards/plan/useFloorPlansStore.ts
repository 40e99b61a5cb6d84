import { defineStore } from 'pinia'
import { shallowReactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isRecord } from '@/core/parseRecords'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'
import { withoutExtension } from '@/media/editor/pickedPictures'

export interface FloorPlan {
  imageUrl?: string | null
  imagePath?: string | null
  name?: string | null
}

const pathOf = (dashboardId: string) => apiPath`/dashboards/${dashboardId}/floor-plans`

/**
 * The pictures of the floor-plan dashboards. A dashboard shows the picture that was uploaded last.
 */
export const useFloorPlansStore = defineStore('floorPlans', () => {
  /** Plans by dashboard id: null if the dashboard has none, undefined until it was read. */
  const plans = shallowReactive(new Map<string, FloorPlan | null>())

  async function load(dashboardId: string): Promise<void> {
    const knownPlan = plans.get(dashboardId)
    const answer = await apiJson(pathOf(dashboardId))
    const newest: unknown = Array.isArray(answer) ? answer[0] : undefined
    if (isRecord(newest)) plans.set(dashboardId, newest)
    // If a plan was uploaded after this request was sent, the response may still lack it.
    else if (plans.get(dashboardId) === knownPlan) plans.set(dashboardId, null)
  }

  async function upload(
    dashboardId: string,
    picture: File,
    onUploadProgress?: (fraction: number) => void,
  ): Promise<FloorPlan> {
    const body = new FormData()
    body.append('floor_plan', picture)
    body.append('floor_plan_name', withoutExtension(picture.name) || 'Floor Plan')
    const options = { method: 'POST', body, onUploadProgress }
    const plan = await apiJson<FloorPlan>(pathOf(dashboardId), options)
    plans.set(dashboardId, plan)
    return plan
  }

  onSessionEnd(() => plans.clear())

  return { plans, load, upload }
})

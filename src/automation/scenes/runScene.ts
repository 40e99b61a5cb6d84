import { apiPath } from '@/core/apiPath'
import { hubList } from '@/core/hubList'
import { apiJson, apiSend } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import type { Scene } from '@/devices/model/types'
import type { SceneExecution } from './types'

type Runnable = Pick<Scene, 'id' | 'sceneName'>

/** Raises why the hub did not do all of the scene, by its name: that can also stand in a good answer. */
export async function runScene({ id, sceneName }: Runnable): Promise<void> {
  const path = apiPath`/scenes/${id}`
  try {
    const answer = await apiSend<{ success?: boolean; error?: string } | null>(
      'POST',
      `${path}/execute`,
    )
    if (answer?.success !== false) return
    throw new Error(answer.error || (await whyLastRunFailed(path)))
  } catch (error) {
    throw new Error(`Scene "${sceneName}" failed: ${reasonOf(error)}`, { cause: error })
  }
}

/** The answer tells only that it failed; the hub notes the reason with the run. */
async function whyLastRunFailed(path: string): Promise<string> {
  const runs = await apiJson(`${path}/executions`).catch(() => null)
  const last = hubList<SceneExecution>(runs, 'executionId', { startedAt: '' }).sort((a, b) =>
    b.startedAt.localeCompare(a.startedAt),
  )[0]
  return last?.errorMessage || 'Some actions failed'
}

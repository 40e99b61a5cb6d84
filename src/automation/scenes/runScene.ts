import { apiPath } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import type { Scene } from '@/devices/model/types'
import type { SceneExecution } from './types'

type Runnable = Pick<Scene, 'id' | 'sceneName'>

/**
 * Runs a scene. If any action failed, throws an error for the user, with the scene's name and the
 * reason. The hub may report a failed action by `success: false` in an otherwise successful
 * response.
 */
export async function runScene({ id, sceneName }: Runnable): Promise<void> {
  const path = apiPath`/scenes/${id}`
  try {
    const answer = await apiSend<{ success?: boolean; error?: string } | null>(
      'POST',
      `${path}/execute`,
    )
    if (answer?.success !== false) return
    throw new Error(answer.error || (await readFailureReason(path)))
  } catch (error) {
    throw new Error(`Scene "${sceneName}" failed: ${reasonOf(error)}`, { cause: error })
  }
}

/** Looks for the reason in the scene's history, because the response doesn't always have it. */
async function readFailureReason(path: string): Promise<string> {
  const runs = await apiJson(`${path}/executions`).catch(() => null)
  const lastRun = parseRecords<SceneExecution>(runs, 'executionId', { startedAt: '' }).sort(
    (a, b) => b.startedAt.localeCompare(a.startedAt),
  )[0]
  return lastRun?.errorMessage || 'Some actions failed'
}

import { apiPath } from '@/core/apiPath'
import { hubList } from '@/core/hubList'
import { apiJson } from '@/core/transport'
import type { SceneAction } from './types'

/** A device's value and what the scene makes of it. */
export interface SceneTarget {
  valueId: string
  targetValue: unknown
}

export async function readSceneActions(sceneId: string): Promise<SceneAction[]> {
  const answer = await apiJson(apiPath`/scenes/${sceneId}/actions`)
  return hubList<SceneAction>(answer, null, { config: {} })
}

export const targetsOf = (actions: readonly SceneAction[]): SceneTarget[] =>
  actions.flatMap(({ actionType, config: { valueId, targetValue } }) =>
    actionType === 'set_device_value' && valueId ? { valueId, targetValue } : [],
  )

const isMissing = (value: unknown) => value === undefined || value === null

/** Whether a value is what a scene wants it to be: the text 21 is not the number 21. */
export function isReached(current: unknown, target: unknown): boolean {
  if (isMissing(current) || isMissing(target)) return isMissing(current) && isMissing(target)
  if (typeof current !== 'object' && typeof target !== 'object') return current === target
  return JSON.stringify(current) === JSON.stringify(target)
}

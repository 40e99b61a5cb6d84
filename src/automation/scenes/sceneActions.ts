import { apiPath } from '@/core/apiPath'
import { hubList } from '@/core/hubList'
import { apiJson } from '@/core/transport'
import type { SceneAction } from './types'

/** A device's value and what the scene makes of it. */
export interface SceneTarget {
  valueId: string
  targetValue: unknown
}

/** In the order in which the hub does them. */
export async function readSceneActions(sceneId: string): Promise<SceneAction[]> {
  const answer = await apiJson(apiPath`/scenes/${sceneId}/actions`)
  const actions = hubList<SceneAction>(answer, null, { config: {} })
  return actions.sort((a, b) => a.sortOrder - b.sortOrder)
}

/** The value that an action sets, if it sets one. */
export const valueIdOf = ({ actionType, config }: SceneAction): string =>
  actionType === 'set_device_value' ? (config.valueId ?? '') : ''

export const targetsOf = (actions: readonly SceneAction[]): SceneTarget[] =>
  actions.flatMap((action) => {
    const valueId = valueIdOf(action)
    return valueId ? { valueId, targetValue: action.config.targetValue } : []
  })

const isMissing = (value: unknown) => value === undefined || value === null

/** Whether a value is what a scene wants it to be: the text 21 is not the number 21. */
export function isReached(current: unknown, target: unknown): boolean {
  if (isMissing(current) || isMissing(target)) return isMissing(current) && isMissing(target)
  if (typeof current !== 'object' && typeof target !== 'object') return current === target
  return JSON.stringify(current) === JSON.stringify(target)
}

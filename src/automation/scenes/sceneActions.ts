import { apiPath } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'
import type { SceneAction } from './types'

/** A device's value, and what the scene sets it to. */
export interface SceneTarget {
  valueId: string
  targetValue: unknown
}

/** Returns the actions in the order in which the hub runs them. */
export async function readSceneActions(sceneId: string): Promise<SceneAction[]> {
  const answer = await apiJson(apiPath`/scenes/${sceneId}/actions`)
  const actions = parseRecords<SceneAction>(answer, null, { config: {} })
  return actions.sort((a, b) => a.sortOrder - b.sortOrder)
}

/** Returns the id of the value that the action sets, or an empty text for other types of action. */
export const valueIdOf = ({ actionType, config }: SceneAction): string =>
  actionType === 'set_device_value' ? (config.valueId ?? '') : ''

export const targetsOf = (actions: readonly SceneAction[]): SceneTarget[] =>
  actions.flatMap((action) => {
    const valueId = valueIdOf(action)
    return valueId ? { valueId, targetValue: action.config.targetValue } : []
  })

const isMissing = (value: unknown) => value === undefined || value === null

/** True if the value is already what the scene sets. The text "21" doesn't equal the number 21. */
export function isTargetReached(current: unknown, target: unknown): boolean {
  if (isMissing(current) || isMissing(target)) return isMissing(current) && isMissing(target)
  if (typeof current !== 'object' && typeof target !== 'object') return current === target
  return JSON.stringify(current) === JSON.stringify(target)
}

import { saysSame } from '@/core/ownChanges'
import type { SceneAction } from './types'

/**
 * What somebody changed of a scene's actions, laid over the list that the hub holds now: a colleague
 * may have saved one meanwhile. Where both changed one action, it is the later one's.
 */
export function withOwnActions(
  now: readonly SceneAction[],
  before: readonly SceneAction[],
  mine: readonly SceneAction[],
): SceneAction[] {
  if (saysSame(now, before)) return [...mine]
  const [held, old, own] = [byTarget(now), byTarget(before), byTarget(mine)]
  const isChanged = (target: string, action: SceneAction) => {
    const known = old.get(target)
    return !known || wish(known) !== wish(action)
  }
  const kept = [...held].flatMap(([target, action]) => {
    const choice = own.get(target)
    if (!choice) return old.has(target) ? [] : [action]
    return isChanged(target, choice) ? [{ ...action, config: choice.config }] : [action]
  })
  const added = [...own].flatMap(([target, action]) =>
    !held.has(target) && isChanged(target, action) ? [action] : [],
  )
  return [...kept, ...added].map((action, sortOrder) => ({ ...action, sortOrder }))
}

const wish = ({ config }: SceneAction) => JSON.stringify(config.targetValue)

/** The actions by what they do to what; of the same ones, the second is another. */
function byTarget(actions: readonly SceneAction[]): Map<string, SceneAction> {
  const found = new Map<string, SceneAction>()
  for (const action of actions) {
    const { actionType, config } = action
    let target = `${actionType} ${config.valueId ?? JSON.stringify(config)}`
    while (found.has(target)) target += ' again'
    found.set(target, action)
  }
  return found
}

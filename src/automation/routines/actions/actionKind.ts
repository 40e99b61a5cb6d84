/*
 * Tells the routine editor how to create, describe and check an action, and lists the HTTP methods
 * to choose from. `actionKind` hands over the description and the check as plain functions, while
 * `routineActionTitle` stays separate because it also needs the scenes. All three functions branch
 * on `actionType`, so a new type needs a case in each, and an icon.
 */
import type { Scene } from '@/devices/model/types'
import { hasValue, valueNameOf, type EntryKind } from '../editor/entryKind'
import type { RoutineAction } from '../types'

export const httpMethods = ['POST', 'GET', 'PUT', 'PATCH'].map((value) => ({ value, label: value }))

export const actionKind: EntryKind<RoutineAction> = {
  noun: 'Action',
  typeField: 'actionType',
  // The empty type matches no case below, so a new action stays incomplete until a type is chosen.
  create: () => ({ actionType: '', config: {}, delayMs: 0 }),
  icons: {
    set_device_value: 'toggle_on',
    execute_scene: 'auto_awesome',
    send_notification: 'notifications',
    send_webhook: 'webhook',
  },
  otherIcon: 'settings',
  emptyIcon: 'auto_awesome',
  emptyText: 'Click "Add Action" to get started',
  describe: describeRoutineAction,
  isComplete: isRoutineActionComplete,
}

export function routineActionTitle(
  { actionType, config }: RoutineAction,
  scenes: Pick<Scene, 'id' | 'sceneName'>[],
): string {
  switch (actionType) {
    case 'set_device_value':
      return valueNameOf(config) || 'Set Device Value'
    case 'execute_scene':
      // If no scene has this id, the title is "Execute Scene".
      return `Execute ${scenes.find(({ id }) => id === config.sceneId)?.sceneName ?? 'Scene'}`
    case 'send_notification':
      return `Send "${config.title || 'Notification'}"`
    case 'send_webhook':
      return `Send Webhook to ${config.url || '?'}`
    default:
      return 'Unknown Action'
  }
}

export function describeRoutineAction({ actionType, config }: RoutineAction): string {
  switch (actionType) {
    case 'set_device_value':
      // `JSON.stringify` returns undefined for a missing value, which gives "Set to ?". Text keeps
      // its quotes, and null shows as "null".
      return `Set to ${JSON.stringify(config.value) ?? '?'}`
    case 'execute_scene':
      return 'Run scene'
    case 'send_notification':
      return truncate(config.message ?? '', 50)
    case 'send_webhook':
      return `${config.method || 'POST'} ${truncate(config.url ?? '', 40)}`
    default:
      return ''
  }
}

/**
 * The dots come on top of `length`: 60 characters cut at 50 give 53.
 */
const truncate = (text: string, length: number) =>
  text.length > length ? `${text.slice(0, length)}...` : text

export function isRoutineActionComplete({ actionType, config }: RoutineAction): boolean {
  switch (actionType) {
    case 'set_device_value':
      // `hasValue` accepts 0 and false, so an action that switches something off is complete.
      return Boolean(config.valueId) && hasValue(config.value)
    case 'execute_scene':
      return hasValue(config.sceneId) && config.sceneId !== ''
    case 'send_notification':
      return Boolean(config.title && config.message)
    case 'send_webhook':
      return Boolean(config.url)
    default:
      return false
  }
}

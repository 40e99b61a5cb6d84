import { apiPath } from '@/core/apiPath'
import { recordsOrEmpty } from '@/core/parseRecords'
import { getRuntimeConfig } from '@/core/runtimeConfig'
import { apiJson, apiSend, isHubUnavailable } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import { parseRoutines } from '../routineForm'
import type { RoutineTrigger } from '../types'

/**
 * Returns the address that all webhooks begin with. It isn't below `/api`, because other services
 * call it without signing in.
 */
export const getWebhookBaseUrl = () =>
  `${getRuntimeConfig().apiUrl.replace(/\/api\/?$/, '')}/webhooks`

/**
 * Replaces a trigger's webhook address and returns the new one. Users do this when the old address
 * has leaked. So if the old address still works after a failure, the error message says so.
 */
export async function regenerateWebhook(triggerId: string, oldHookId?: string) {
  const path = apiPath`/routines/triggers/${triggerId}/regenerate-hook`
  try {
    return await apiSend<{ hookId: string }>('POST', path)
  } catch (error) {
    // If there was no response, the hub may have replaced the address anyway. So look up the
    // address that the hub has stored.
    const hookId = isHubUnavailable(error) ? await readStoredHookId(triggerId) : oldHookId
    if (hookId && hookId !== oldHookId) return { hookId }
    if (!hookId) throw error
    throw new Error(`The old URL is still valid: ${reasonOf(error)}`, { cause: error })
  }
}

async function readStoredHookId(triggerId: string): Promise<string | undefined> {
  const routines = await apiJson('/routines').then(parseRoutines, () => [])
  const triggers = routines.flatMap((routine) => recordsOrEmpty<RoutineTrigger>(routine.triggers))
  return triggers.find(({ id }) => id === triggerId)?.hookId
}

import { apiPath } from '@/core/apiPath'
import { recordsOf } from '@/core/hubList'
import { getRuntimeConfig } from '@/core/runtimeConfig'
import { apiJson, apiSend, isUnanswered } from '@/core/transport'
import { reasonOf } from '@/ui/useActions'
import { routinesOf } from '../routine'
import type { RoutineTrigger } from '../types'

/** Where other services start routines: beside the API, without a credential. */
export const getWebhookBaseUrl = () =>
  `${getRuntimeConfig().apiUrl.replace(/\/api\/?$/, '')}/webhooks`

/**
 * Gives the trigger a new address; the old one is dead from then on. Whoever replaces it wants that: a
 * failure tells where it isn't.
 */
export async function regenerateWebhook(triggerId: string, old?: string) {
  const path = apiPath`/routines/triggers/${triggerId}/regenerate-hook`
  try {
    return await apiSend<{ hookId: string }>('POST', path)
  } catch (error) {
    // The hub may have replaced it and its answer got lost.
    const hookId = isUnanswered(error) ? await heldHook(triggerId) : old
    if (hookId && hookId !== old) return { hookId }
    if (!hookId) throw error
    throw new Error(`The old URL is still valid: ${reasonOf(error)}`, { cause: error })
  }
}

async function heldHook(triggerId: string): Promise<string | undefined> {
  const routines = await apiJson('/routines').then(routinesOf, () => [])
  const triggers = routines.flatMap((routine) => recordsOf<RoutineTrigger>(routine.triggers))
  return triggers.find(({ id }) => id === triggerId)?.hookId
}

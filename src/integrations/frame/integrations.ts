import { createEventHook } from '@vueuse/core'
import { apiPath } from '@/core/apiPath'
import { fillDefaults, isRecord } from '@/core/parseRecords'
import { apiJson, apiSend, isHubUnavailable } from '@/core/transport'
import type { MessageKey } from '@/locales/catalogs'
import type { Component } from 'vue'

/**
 * An integration, as the hub sends it. It connects the hub to a bus, a radio network or another
 * system.
 */
export interface IntegrationRecord {
  id: string
  integrationName: string
  integrationType: string
  enabled: boolean
  connected: boolean
  config: Record<string, unknown>
  createdAt?: string
  updatedAt?: string
  [key: string]: unknown
}

/**
 * A tab of an integration's page. Its component gets the record as the prop `integration`, which
 * can change while the tab is open. If the tab has changed data that the page shows outside the
 * tab, it emits `update`, optionally with a message for the user.
 */
export interface IntegrationTab {
  key: string
  label: MessageKey
  icon?: string
  component: Component
}

export const blankIntegration: IntegrationRecord = {
  id: '',
  integrationName: '',
  integrationType: '',
  enabled: false,
  connected: false,
  config: {},
}

export async function readIntegration(id: string): Promise<IntegrationRecord> {
  const answer = await apiJson(apiPath`/integrations/${id}`)
  // Throw instead of returning defaults, because the next save would write them over the real
  // record.
  if (!isRecord(answer)) throw new TypeError('Unexpected response from the hub')
  // Keep an id that is a number, because the hub's events and devices contain it in the same form.
  const sentId = (answer.id ?? answer.integration_id ?? id) as string
  return { ...fillDefaults(answer as IntegrationRecord, blankIntegration), id: sentId }
}

const changeHook = createEventHook<string>()
/**
 * Calls a listener with the id of each integration that this app has changed, even if the tab that
 * made the change was closed meanwhile.
 */
export const onIntegrationChanged = changeHook.on

/**
 * Makes the integration's page reload the record after `delayMs` milliseconds. Use a delay if the
 * hub needs time to apply the change.
 */
export function notifyIntegrationChanged(id: string, delayMs = 0) {
  if (delayMs) setTimeout(() => void changeHook.trigger(id), delayMs)
  else void changeHook.trigger(id)
}

export type IntegrationChanges = Partial<
  Pick<IntegrationRecord, 'integrationName' | 'enabled' | 'config'>
>

/**
 * Saves the given fields. `config` is replaced as a whole. To change only a part of it, use
 * `useIntegrationForm`.
 */
export async function saveIntegration(id: string, changes: IntegrationChanges): Promise<void> {
  try {
    await apiSend('PUT', apiPath`/integrations/${id}`, changes)
  } catch (error) {
    // If the hub didn't respond, it may have saved the change after all, so reload the record.
    if (isHubUnavailable(error)) notifyIntegrationChanged(id)
    throw error
  }
  notifyIntegrationChanged(id)
}

import { apiPath } from '@/core/apiPath'
import { withDefaults, isRecord } from '@/core/hubList'
import { apiJson, apiSend } from '@/core/transport'
import type { MessageKey } from '@/locales/catalogs'
import type { Component } from 'vue'

/** What connects the hub to a bus, a radio or another system, as the hub sent it. */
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
 * A tab of an integration's page. It gets the record as `integration`, and says `update` when the
 * integration changed on the hub, with what the page is to tell of it. The page then reads the
 * record and makes the tab anew.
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
  return withDefaults((isRecord(answer) ? answer : {}) as IntegrationRecord, blankIntegration)
}

/** Changes the named fields. `config` is replaced whole: see `overlaid`. */
export const saveIntegration = (
  id: string,
  changes: Partial<Pick<IntegrationRecord, 'integrationName' | 'enabled' | 'config'>>,
) => apiSend('PUT', apiPath`/integrations/${id}`, changes)

/** The stored configuration with what a form knows of it; keys of others survive a save. */
export const overlaid = (integration: IntegrationRecord, known: object) => ({
  ...integration.config,
  ...known,
})

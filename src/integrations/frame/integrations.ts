import { createEventHook } from '@vueuse/core'
import { apiPath } from '@/core/apiPath'
import { withDefaults, isRecord } from '@/core/hubList'
import { apiJson, apiSend, isUnanswered } from '@/core/transport'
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
 * A tab of an integration's page. It gets the record as `integration`, which changes while the tab
 * is open, and says `update` when something else that the page shows changed on the hub, with what
 * the page is to tell of it.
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
  // What was not read is not saved over.
  if (!isRecord(answer)) throw new TypeError('Unexpected response from the hub')
  return withDefaults(answer as IntegrationRecord, blankIntegration)
}

const changed = createEventHook<string>()
/** Tells of every integration that somebody changed here, whichever tab he has gone to since. */
export const onIntegrationChanged = changed.on

/** Has its page read the record anew; later, in milliseconds, for what the hub needs time to know. */
export function integrationChanged(id: string, later = 0) {
  if (later) setTimeout(() => void changed.trigger(id), later)
  else void changed.trigger(id)
}

export type IntegrationChanges = Partial<
  Pick<IntegrationRecord, 'integrationName' | 'enabled' | 'config'>
>

/** Changes the named fields. `config` is replaced whole: what somebody edits, `useIntegrationForm` saves. */
export async function saveIntegration(id: string, changes: IntegrationChanges): Promise<void> {
  try {
    await apiSend('PUT', apiPath`/integrations/${id}`, changes)
  } catch (error) {
    // Without an answer nobody knows whether it did.
    if (isUnanswered(error)) integrationChanged(id)
    throw error
  }
  integrationChanged(id)
}

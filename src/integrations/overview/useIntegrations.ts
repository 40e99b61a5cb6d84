import { apiPath } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiDelete, apiJson } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { reasonOf } from '@/ui/useActions'
import { blankIntegration, type IntegrationRecord } from '../frame/integrations'

/**
 * Types that the list of integrations leaves out, because they have settings pages of their own.
 */
const typesWithOwnSettings = new Set(['cameras', 'media_player', 'matter_bridge'])

export async function readIntegrations(): Promise<IntegrationRecord[]> {
  const list = parseRecords(await apiJson('/integrations'), 'id', blankIntegration)
  return list.filter(({ integrationType }) => !typesWithOwnSettings.has(integrationType))
}

export const useIntegrations = () =>
  useHubRecord<IntegrationRecord[]>({
    initial: [],
    load: readIntegrations,
    errorText: (error) => reasonOf(error, 'Failed to load integrations'),
  })

/** Deletes an integration with all its devices. */
export const removeIntegration = ({ id }: IntegrationRecord) =>
  apiDelete(apiPath`/integrations/${id}`, { slow: true })

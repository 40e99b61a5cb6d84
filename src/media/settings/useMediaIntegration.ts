/*
 * Reads the hub's integration for players and music, wraps it in a record for the settings, and
 * can create it. Loading the record also fills the players store, so both are ready together.
 */
import { parseRecords } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import { useHubRecord, type HubRecord } from '@/core/useHubRecord'
import { useMediaPlayersStore } from '../useMediaPlayersStore'
import type { MediaIntegration } from './types'

/**
 * Returns the hub's integration for players and music, or null if there is none. If there are
 * several, the first one is used.
 */
export async function readMediaIntegration(): Promise<MediaIntegration | null> {
  const integrations = parseRecords<MediaIntegration>(await apiJson('/integrations'), 'id')
  return integrations.find(({ integrationType }) => integrationType === 'media_player') ?? null
}

export type MediaIntegrationRecord = HubRecord<{ integration: MediaIntegration | null }>

export const useMediaIntegration = (): MediaIntegrationRecord =>
  useHubRecord({
    initial: { integration: null as MediaIntegration | null },
    async load() {
      const integration = await readMediaIntegration()
      // Without an integration, the store isn't loaded and the record holds null. Otherwise the
      // players and then the library are awaited before the record is returned.
      if (integration) {
        const store = useMediaPlayersStore()
        await store.initialize()
        await store.loadLibrary()
      }
      return { integration }
    },
  })

/**
 * Sends an enabled integration with an empty `config`. It only sends the request and doesn't
 * change a record that is already loaded.
 */
export const createMediaIntegration = () =>
  apiSend('POST', '/integrations', {
    integrationType: 'media_player',
    integrationName: 'Media',
    enabled: true,
    config: {},
  })

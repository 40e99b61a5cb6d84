import { reactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { hubList } from '@/core/hubList'
import { apiJson, apiSend } from '@/core/transport'
import { blankIntegration, type IntegrationRecord } from '../frame/integrations'

/** These have settings pages of their own. */
const elsewhere = new Set(['cameras', 'media_player', 'matter_bridge'])

export function useIntegrations() {
  const latest = latestWins()
  const read = reactive({
    list: [] as IntegrationRecord[],
    loading: true,
    error: '',
    async load() {
      const isLatest = latest()
      read.error = ''
      try {
        const list = hubList(await apiJson('/integrations'), 'id', blankIntegration)
        if (!isLatest()) return
        read.list = list.filter(({ integrationType }) => !elsewhere.has(integrationType))
      } catch (error) {
        if (isLatest()) read.error = (error as Error).message || 'Failed to load integrations'
      } finally {
        if (isLatest()) read.loading = false
      }
    },
    async remove(integration: IntegrationRecord) {
      await apiSend('DELETE', apiPath`/integrations/${integration.id}`)
      await read.load()
    },
  })
  void read.load()
  return read
}

import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { notifyIntegrationChanged } from './integrations'
import { requestErrorText } from './requestErrorText'

/** How long the hub takes to know whether the new connection works. */
const CONNECT_MS = 2000

/**
 * Returns a function that makes the hub reconnect. If that fails, it shows a toast but doesn't
 * throw, because the caller would then report that the settings couldn't be saved.
 */
export function useReconnect(integrationId: string) {
  const toast = useToast()
  const path = apiPath`/integrations/${integrationId}/connection/reconnect`
  return async () => {
    try {
      await apiSend('POST', path)
    } catch (error) {
      console.error('Error reconnecting:', error)
      toast.error(`Failed to reconnect: ${requestErrorText(error, 'Failed to reconnect')}`)
    } finally {
      notifyIntegrationChanged(integrationId, CONNECT_MS)
    }
  }
}

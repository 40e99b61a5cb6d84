import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { integrationChanged } from './integrations'
import { refusalText } from './refusalText'

/** How long the hub takes to know whether the new connection works. */
const SETTLES_MS = 2000

/**
 * Returns a function that makes the hub reconnect. If that fails, it shows a toast instead of
 * throwing, because the settings were saved before and stay saved.
 */
export function useReconnect(integrationId: string) {
  const toast = useToast()
  const path = apiPath`/integrations/${integrationId}/connection/reconnect`
  return async () => {
    try {
      await apiSend('POST', path)
    } catch (error) {
      console.error('Error reconnecting:', error)
      toast.error(`Failed to reconnect: ${refusalText(error, 'Failed to reconnect')}`)
    } finally {
      integrationChanged(integrationId, SETTLES_MS)
    }
  }
}

import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { integrationChanged } from './integrations'
import { refusalText } from './refusalText'

/** The hub needs a moment to know how a new connection stands. */
const SETTLES_MS = 2000

/** Has the hub connect anew. What was saved before stays saved when this fails. */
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

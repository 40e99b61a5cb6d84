import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { refusalText } from './refusalText'
import type { useTabUpdate } from './useTabUpdate'

/** Has the hub connect anew. What was saved before stays saved when this fails. */
export function useReconnect(integrationId: string, tab: ReturnType<typeof useTabUpdate>) {
  const toast = useToast()
  const path = apiPath`/integrations/${integrationId}/connection/reconnect`
  return async () => {
    try {
      await tab.during(apiSend('POST', path))
    } catch (error) {
      console.error('Error reconnecting:', error)
      toast.error(`Failed to reconnect: ${refusalText(error, 'Failed to reconnect')}`)
    }
  }
}

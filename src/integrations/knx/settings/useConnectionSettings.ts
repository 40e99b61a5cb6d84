import { reactive, ref } from 'vue'
import { useToast } from '@/shell/useToast'
import { useRefusal } from '@/ui/useAsker'
import { overlaid, saveIntegration, type IntegrationRecord } from '../../frame/integrations'
import { refusalText } from '../../frame/refusalText'
import { useReconnect } from '../../frame/useReconnect'
import type { useTabUpdate } from '../../frame/useTabUpdate'
import { connectionOf } from './connection'

/** How an integration is reached: every field saves itself, and the hub connects anew. */
export function useConnectionSettings(
  integration: IntegrationRecord,
  tab: ReturnType<typeof useTabUpdate>,
) {
  const toast = useToast()
  const { id } = integration
  const reconnect = useReconnect(id, tab)
  const connection = reactive(connectionOf(integration))
  const saving = ref(false)
  const failure = useRefusal()
  tab.holdWhile(() => failure.value !== '')

  const save = () =>
    tab.during(
      saveIntegration(id, {
        config: overlaid(integration, { ...connection, port: connection.port ?? '' }),
      }),
    )

  /** What is changed while a save is under way is saved after it. */
  let isOutdated = false
  async function saveConnection() {
    isOutdated = true
    if (saving.value) return
    saving.value = true
    failure.value = ''
    try {
      while (isOutdated) {
        isOutdated = false
        await save()
        if (integration.enabled) await reconnect()
      }
      tab.changed('Connection settings saved')
    } catch (error) {
      console.error('Error saving settings:', error)
      const reason = refusalText(error, 'Failed to update integration')
      failure.value = `Failed to save settings: ${reason}`
    } finally {
      saving.value = false
    }
  }

  async function saveLogLevel() {
    try {
      await save()
      tab.changed()
    } catch (error) {
      console.error('Error saving config:', error)
      const reason = refusalText(error, 'Failed to update integration')
      toast.error(`Failed to save config: ${reason}`)
    }
  }

  return { connection, saving, failure, saveConnection, saveLogLevel }
}

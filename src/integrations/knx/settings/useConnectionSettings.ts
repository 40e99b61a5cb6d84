import { reactive, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import { overlaid, saveIntegration, type IntegrationRecord } from '../../frame/integrations'
import type { useTabUpdate } from '../../frame/useTabUpdate'
import { connectionOf } from './connection'

/** The hub needs a moment to know how a new connection stands, and less to close one. */
const SETTLES_MS = { on: 2000, off: 1000 }

/** Name, switch and connection of an integration: every field saves itself. */
export function useConnectionSettings(
  integration: IntegrationRecord,
  { during, changed }: ReturnType<typeof useTabUpdate>,
) {
  const toast = useToast()
  const { id } = integration
  const name = ref(integration.integrationName)
  const enabled = ref(integration.enabled)
  const connection = reactive(connectionOf(integration))
  const toggling = ref(false)
  const saving = ref(false)
  /** What went wrong, beside the field or button that it belongs to. */
  const failures = reactive({ name: '', connection: '' })

  const save = (changes: Parameters<typeof saveIntegration>[1]) =>
    during(saveIntegration(id, changes))
  const config = () => overlaid(integration, { ...connection, port: connection.port ?? '' })

  async function reconnect() {
    try {
      await during(apiSend('POST', apiPath`/integrations/${id}/connection/reconnect`))
      changed(undefined, SETTLES_MS.on)
    } catch (error) {
      console.error('Error reconnecting:', error)
      toast.error(`Failed to reconnect: ${reasonOf(error)}`)
    }
  }

  let savedName = integration.integrationName
  async function saveName() {
    const integrationName = name.value
    if (integrationName === savedName) return
    failures.name = ''
    try {
      await save({ integrationName })
      savedName = integrationName
      changed()
    } catch (error) {
      console.error('Error saving name:', error)
      failures.name = `Failed to save name: ${reasonOf(error)}`
    }
  }

  async function toggle(on: boolean) {
    if (toggling.value) return
    toggling.value = true
    enabled.value = on
    try {
      await save({ enabled: on })
      if (on) await reconnect()
      changed(undefined, on ? SETTLES_MS.on : SETTLES_MS.off)
    } catch (error) {
      console.error('Error toggling integration:', error)
      toast.error(`Failed to toggle integration: ${reasonOf(error)}`)
      enabled.value = !on
    } finally {
      toggling.value = false
    }
  }

  /** What is changed while a save is under way is saved after it. */
  let isOutdated = false
  async function saveConnection() {
    isOutdated = true
    if (saving.value) return
    saving.value = true
    failures.connection = ''
    try {
      while (isOutdated) {
        isOutdated = false
        await save({ config: config() })
        if (integration.enabled) await reconnect()
      }
      changed('Connection settings saved')
    } catch (error) {
      console.error('Error saving settings:', error)
      failures.connection = `Failed to save settings: ${reasonOf(error)}`
    } finally {
      saving.value = false
    }
  }

  async function saveLogLevel() {
    try {
      await save({ config: config() })
      changed()
    } catch (error) {
      console.error('Error saving config:', error)
      toast.error(`Failed to save config: ${reasonOf(error)}`)
    }
  }

  return {
    name,
    enabled,
    connection,
    toggling,
    saving,
    failures,
    saveName,
    toggle,
    saveConnection,
    saveLogLevel,
  }
}

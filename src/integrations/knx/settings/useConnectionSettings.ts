import { useToast } from '@/shell/useToast'
import type { IntegrationRecord } from '../../frame/integrations'
import { requestErrorText } from '../../frame/requestErrorText'
import { useIntegrationForm } from '../../frame/useIntegrationForm'
import { useReconnect } from '../../frame/useReconnect'
import { knxConnectionFromConfig, type KnxConnection } from './connection'

/**
 * The form for an integration's connection. Each field is saved as soon as the user leaves it, and
 * the hub reconnects then.
 */
export function useConnectionSettings(integration: () => IntegrationRecord) {
  const toast = useToast()
  const reconnect = useReconnect(integration().id)
  const {
    form: connection,
    save,
    actions,
  } = useIntegrationForm(integration, {
    fill: knxConnectionFromConfig,
    config: (fields) => ({ ...fields, port: fields.port ?? '' }),
  })

  const errorTextOf = (error: unknown) => requestErrorText(error, 'Failed to update integration')

  /**
   * True if the form has changes that no save has sent yet. If the form changes during a save,
   * another save follows.
   */
  let hasUnsavedChange = false
  /**
   * The form's values when the user last left a field or chose an option. If a field has another
   * value now, the user is still typing in it.
   */
  let finishedForm = { ...connection }
  async function saveConnection() {
    hasUnsavedChange = true
    finishedForm = { ...connection }
    const send = async () => {
      let typing: keyof KnxConnection | undefined
      while (hasUnsavedChange) {
        hasUnsavedChange = false
        await save(typing).catch((error) => {
          throw new Error(errorTextOf(error), { cause: error })
        })
        if (integration().enabled) await reconnect()
        // If the user is already typing in the next field, the next save leaves that field out,
        // because it could save half an address. The field is saved when the user leaves it.
        const name = (document.activeElement as HTMLInputElement).name as keyof KnxConnection
        typing = connection[name] === finishedForm[name] ? undefined : name
      }
    }
    await actions.run(send, {
      done: 'Connection settings saved',
      errorPrefix: 'Failed to save settings: ',
      log: 'Error saving settings',
    })
  }

  async function saveLogLevel() {
    try {
      await save()
    } catch (error) {
      console.error('Error saving config:', error)
      toast.error(`Failed to save config: ${errorTextOf(error)}`)
    }
  }

  return { connection, actions, saveConnection, saveLogLevel }
}

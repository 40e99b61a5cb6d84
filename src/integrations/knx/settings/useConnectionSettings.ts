import { useToast } from '@/shell/useToast'
import type { IntegrationRecord } from '../../frame/integrations'
import { refusalText } from '../../frame/refusalText'
import { useIntegrationForm } from '../../frame/useIntegrationForm'
import { useReconnect } from '../../frame/useReconnect'
import { connectionOf, type KnxConnection } from './connection'

/** How an integration is reached: every field saves itself, and the hub connects anew. */
export function useConnectionSettings(integration: () => IntegrationRecord) {
  const toast = useToast()
  const reconnect = useReconnect(integration().id)
  const {
    form: connection,
    save,
    actions,
  } = useIntegrationForm(integration, {
    fill: connectionOf,
    config: (known) => ({ ...known, port: known.port ?? '' }),
  })

  const reasonOf = (error: unknown) => refusalText(error, 'Failed to update integration')

  /** What is changed while a save is under way is saved after it. */
  let isOutdated = false
  /** As it was when somebody last left a field or chose something: what he types since is unfinished. */
  let finished = { ...connection }
  async function saveConnection() {
    isOutdated = true
    finished = { ...connection }
    const send = async () => {
      let typing: keyof KnxConnection | undefined
      while (isOutdated) {
        isOutdated = false
        await save(typing).catch((error) => {
          throw new Error(reasonOf(error), { cause: error })
        })
        if (integration().enabled) await reconnect()
        // Who has gone on to the next field saves it when he leaves it, and not half an address.
        const name = (document.activeElement as HTMLInputElement).name as keyof KnxConnection
        typing = connection[name] === finished[name] ? undefined : name
      }
    }
    await actions.run(send, {
      done: 'Connection settings saved',
      lead: 'Failed to save settings: ',
      log: 'Error saving settings',
    })
  }

  async function saveLogLevel() {
    try {
      await save()
    } catch (error) {
      console.error('Error saving config:', error)
      toast.error(`Failed to save config: ${reasonOf(error)}`)
    }
  }

  return { connection, actions, saveConnection, saveLogLevel }
}

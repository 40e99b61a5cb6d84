import { ref } from 'vue'
import { onHubEvent } from '@/core/hubEvents'
import { isRecord } from '@/core/parseRecords'
import { useRequestToasts } from '@/ui/useRequestToasts'
import { commissionByCode } from './commissionByCode'
import { matterMobile } from './matterMobile'

/** Adds Matter devices, one at a time. `status` is a text about the progress. */
export function useMatterCommissioning(integrationId: string) {
  const busy = ref(false)
  const status = ref('')
  const beginRequest = useRequestToasts()

  const emojis = { commissioning: '📡', interview: '🔍' }
  for (const [phase, emoji] of Object.entries(emojis)) {
    onHubEvent<unknown>(`matter:${phase}:progress`, (event) => {
      if (!isRecord(event) || event.integrationId !== integrationId) return
      status.value = `${emoji} ${String(event.stage)}: ${String(event.message)}`
    })
  }

  async function runOnce(initialStatus: string, run: () => Promise<string>) {
    if (busy.value) return
    busy.value = true
    status.value = initialStatus
    const toasts = beginRequest()
    try {
      status.value = await run()
    } catch (error) {
      status.value = `❌ ${(error as Error).message}`
      toasts.showErrorIfGone((error as Error).message)
    } finally {
      busy.value = false
    }
  }

  return {
    busy,
    status,

    /**
     * Adds a device to the phone's own Matter home, but not to the hub. The message after a success
     * tells the user which option adds it to the hub: `nextStep` is the text of that option.
     */
    addByPhone: (nextStep: string) =>
      runOnce('Opening system Matter dialog…', async () => {
        const result = await matterMobile.commissionMatterDevice({
          mode: 'wifi',
          onProgress: (_stage, message) => (status.value = message),
        })
        if (result.success) {
          return `✅ ${result.deviceNames[0]} added to your phone's Matter home. To also add it to Yavo, use "${nextStep}" with a sharing code from your phone.`
        }
        return result.error === 'CANCELLED' ? '' : `❌ ${result.error}`
      }),

    async addByHub(code: string, onAdded: (names: string[]) => void) {
      if (!code.trim()) return
      await runOnce('Connecting to device…', async () => {
        const names = await commissionByCode(integrationId, code)
        onAdded(names)
        return `✅ Added: ${names.join(', ') || 'device'}`
      })
    },
  }
}

import { reactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { parseRecords, isRecord } from '@/core/parseRecords'
import { apiSend } from '@/core/transport'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'
import { unwrapData } from '../unwrapData'
import type { DiscoveredCamera, CameraWithSettings } from './types'

const SEARCH_MS = 10_000

/**
 * Lets the hub search for cameras on the home's network. Cameras that were already added are left
 * out.
 */
export function useDiscovery(integrationId: string, knownCameras: () => CameraWithSettings[]) {
  const toast = useToast()
  const discovery = reactive({
    running: false,
    newCameras: [] as DiscoveredCamera[],
    /** True while the dialog with the results is open. */
    open: false,
    async run() {
      if (discovery.running) return
      discovery.running = true
      try {
        const foundCameras = await requestSearch()
        const hosts = new Set(knownCameras().map(({ hostname }) => hostname?.toLowerCase()))
        discovery.newCameras = foundCameras.filter(
          ({ hostname }) => !hosts.has(hostname.toLowerCase()),
        )
        discovery.open = discovery.newCameras.length > 0
        if (!discovery.open) toast.info('No new cameras were found')
      } catch (error) {
        console.error('Error discovering cameras:', error)
        discovery.open = false
        toast.error(`Cameras could not be discovered: ${reasonOf(error)}`)
      } finally {
        discovery.running = false
      }
    },
  })

  async function requestSearch(): Promise<DiscoveredCamera[]> {
    const path = apiPath`/integrations/${integrationId}/cameras/discover`
    const answer = unwrapData(await apiSend('POST', path, { timeout: SEARCH_MS }, { slow: true }))
    return parseRecords<DiscoveredCamera>((isRecord(answer) && answer.cameras) || [], 'hostname', {
      hostname: '',
    })
  }

  return discovery
}

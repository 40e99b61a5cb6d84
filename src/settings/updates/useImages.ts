import { useTimeoutFn } from '@vueuse/core'
import { reactive, ref } from 'vue'
import { eachLimited } from '@/core/async'
import { hubOnline } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { apiJson, apiSend, hubErrorText, isHubUnavailable } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { confirmDialog, noticeDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'

/** A service of the hub, which runs in its own container. */
export interface ContainerImage {
  image: string
  serviceLabel: string
  container?: string
  containerStatus: string
  shortId?: string
  size?: string
  created?: string
  pulled: boolean
}

const HUB_LABEL = 'Yavo Hub'
const RESTART_MS = 3000
/**
 * How many images are updated at the same time. Each pull takes minutes, and browsers only send six
 * requests at a time. The rest of the app needs some of them.
 */
const PULLS_AT_ONCE = 3

function restartQuestion(label: string): string {
  if (['PostgreSQL', 'MinIO'].includes(label)) {
    return `Restart ${label}? This will briefly interrupt the ${label} service and may affect other running services. Continue?`
  }
  if (label === HUB_LABEL) {
    return 'Restart Yavo Hub? You will be disconnected briefly while the server restarts.'
  }
  return `Restart ${label}?`
}

/** The container images of the hub's services, and functions to update and restart them. */
export function useImages() {
  const pullingAll = ref(false)
  const pullingImages = reactive(new Set<string>())
  const restartingContainers = reactive(new Set<string>())
  /**
   * The result of the last pull of each image: `updated`, `latest` if there was no newer version,
   * or an error message.
   */
  const results = reactive(new Map<string, 'updated' | 'latest' | (string & {})>())

  const images = useHubRecord<ContainerImage[]>({
    initial: [],
    shallow: true,
    load: async () =>
      parseRecords<ContainerImage>((await apiJson('/system/images')) ?? [], 'image', {
        serviceLabel: '',
        containerStatus: 'missing',
        pulled: false,
      }),
    log: 'Failed to load docker images:',
  })
  const delayedReload = useTimeoutFn(() => images.reload(), RESTART_MS, { immediate: false })

  async function pull(image: string) {
    if (pullingImages.has(image)) return
    pullingImages.add(image)
    results.delete(image)
    try {
      const answer = await apiSend<{ updated?: boolean } | null>(
        'POST',
        '/system/images/pull',
        { image },
        { slow: true },
      )
      results.set(image, answer?.updated ? 'updated' : 'latest')
      await images.reload()
    } catch (error) {
      results.set(image, `Error: ${reasonOf(error)}`)
    } finally {
      pullingImages.delete(image)
    }
  }

  async function pullAll() {
    if (pullingAll.value) return
    pullingAll.value = true
    await eachLimited(images.record, PULLS_AT_ONCE, ({ image }) => pull(image))
    pullingAll.value = false
  }

  async function restart({ container, serviceLabel }: ContainerImage) {
    if (!container || restartingContainers.has(container)) return
    const title = restartQuestion(serviceLabel)
    if (!(await confirmDialog({ title, confirmLabel: 'Restart' }))) return
    restartingContainers.add(container)
    const wasOnline = hubOnline.value
    try {
      await apiSend('POST', '/system/images/restart', { container }, { slow: true })
      delayedReload.start()
    } catch (error) {
      // A hub that restarts itself can't send a response, so a lost connection isn't a failure
      // here. The images are shown again once the hub is back.
      const isCutOff = wasOnline && isHubUnavailable(error) && !hubErrorText(error)
      if (serviceLabel === HUB_LABEL && isCutOff) void images.reload()
      else void noticeDialog(`Error restarting ${serviceLabel}: ${reasonOf(error)}`)
    } finally {
      restartingContainers.delete(container)
    }
  }

  return {
    images,
    pullingAll,
    pullingImages,
    restartingContainers,
    results,
    pull,
    pullAll,
    restart,
  }
}

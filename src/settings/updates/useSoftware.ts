import { computed, reactive, ref } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { apiJson, apiSend, isUnanswered } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { confirmDialog, noticeDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import { useSystemInfo } from '../system/hub/useSystemInfo'

export interface UpdateCheck {
  currentVersion: string
  latestVersion?: string
  available: boolean
}

/** The hub's own version: whether there is a newer one, and the ways there and back. */
export function useSoftware() {
  const info = useSystemInfo()
  const version = useHubRecord<UpdateCheck | null>({ initial: null, load: readVersion })
  const isAsked = ref(false)
  const software = reactive({
    version: computed(() => version.record),
    checking: computed(() => isAsked.value || version.loading),
    /** Of the check that nobody pressed for. */
    refusal: computed(() => version.loadError),
    installing: false,
    rollingBack: false,
    /** Only a hub that manages its containers can go back. */
    canRollBack: computed(() => info.record.hasDockerSocket === true),

    async check() {
      if (software.checking) return
      isAsked.value = true
      try {
        version.take(await readVersion())
      } catch (error) {
        void noticeDialog(`Error: ${reasonOf(error)}`)
      } finally {
        isAsked.value = false
      }
    },
    install: () =>
      change('installing', {
        path: '/system/updates/install',
        question: 'Install update? System will restart.',
        confirmLabel: 'Install',
        done: 'Update started. System will restart.',
      }),
    rollBack: () =>
      change('rollingBack', {
        path: '/system/updates/rollback',
        question: 'Rollback? System will restart.',
        confirmLabel: 'Rollback',
        done: 'Rollback initiated. System will restart.',
      }),
  })

  /**
   * The hub was asked for another version, and has not refused. It may take minutes to fetch that,
   * and a phone that sleeps meanwhile connects before the restart as well as after it.
   */
  let restarts = false
  onHubConnect(() => {
    if (!restarts) return
    software.installing = software.rollingBack = false
    void version.reload()
  })

  /** Once the hub has begun, its button stays busy until the hub is back from its restart. */
  async function change(
    flag: 'installing' | 'rollingBack',
    wish: { path: string; question: string; confirmLabel: string; done: string },
  ) {
    const { path, question, confirmLabel, done } = wish
    if (software[flag] || !(await confirmDialog({ title: question, confirmLabel }))) return
    software[flag] = true
    try {
      await version.send(apiSend('POST', path, null, { slow: true }))
      restarts = true
      void noticeDialog(done)
    } catch (error) {
      restarts ||= isUnanswered(error)
      software[flag] = false
      void noticeDialog(`Error: ${reasonOf(error)}`)
    }
  }

  return software
}

const readVersion = () => apiJson<UpdateCheck>('/system/updates/check')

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

/** The hub's version, and functions to check for a newer one, install it, or go back. */
export function useSoftware() {
  const info = useSystemInfo()
  const version = useHubRecord<UpdateCheck | null>({ initial: null, load: readVersion })
  const isAsked = ref(false)
  const software = reactive({
    version: computed(() => version.record),
    checking: computed(() => isAsked.value || version.loading),
    /**
     * Why the automatic check has failed. If a check that the user has started fails, a dialog
     * shows the reason.
     */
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
   * True if the hub was told to change its version and hasn't refused. Until it restarts, it may
   * take minutes to download that version. A phone that was asleep meanwhile can connect before the
   * restart and again after it, so the version is loaded after every reconnect.
   */
  let restarts = false
  onHubConnect(() => {
    if (!restarts) return
    software.installing = software.rollingBack = false
    void version.reload()
  })

  /**
   * Installs another version after a confirmation. The button stays busy until the hub has
   * restarted.
   */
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

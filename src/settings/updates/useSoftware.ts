import { computed, reactive, ref } from 'vue'
import { onHubConnect } from '@/core/hubEvents'
import { apiJson, apiSend, isHubUnavailable } from '@/core/transport'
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
  const systemInfo = useSystemInfo()
  const version = useHubRecord<UpdateCheck | null>({ initial: null, load: readVersion })
  const isChecking = ref(false)
  const software = reactive({
    version: computed(() => version.record),
    checking: computed(() => isChecking.value || version.loading),
    /**
     * Why the automatic check has failed. If a check that the user has started fails, a dialog
     * shows the reason.
     */
    checkError: computed(() => version.loadError),
    installing: false,
    rollingBack: false,
    /** Only a hub that manages its containers can go back to its previous version. */
    canRollBack: computed(() => systemInfo.record.hasDockerSocket === true),

    async check() {
      if (software.checking) return
      isChecking.value = true
      try {
        version.setRecord(await readVersion())
      } catch (error) {
        void noticeDialog(`Error: ${reasonOf(error)}`)
      } finally {
        isChecking.value = false
      }
    },
    install: () =>
      changeVersion('installing', {
        path: '/system/updates/install',
        question: 'Install update? System will restart.',
        confirmLabel: 'Install',
        successText: 'Update started. System will restart.',
      }),
    rollBack: () =>
      changeVersion('rollingBack', {
        path: '/system/updates/rollback',
        question: 'Rollback? System will restart.',
        confirmLabel: 'Rollback',
        successText: 'Rollback initiated. System will restart.',
      }),
  })

  /**
   * True once the hub has accepted a change of its version, or may have done so. From then on, the
   * version is loaded after every reconnect and not only after the first: the hub can lose the
   * connection while it is still downloading, and restart later.
   */
  let willRestart = false
  onHubConnect(() => {
    if (!willRestart) return
    software.installing = software.rollingBack = false
    void version.reload()
  })

  /**
   * Installs another version after a confirmation. The button stays busy until the hub has
   * restarted.
   */
  async function changeVersion(
    flag: 'installing' | 'rollingBack',
    options: { path: string; question: string; confirmLabel: string; successText: string },
  ) {
    const { path, question, confirmLabel, successText } = options
    if (software[flag] || !(await confirmDialog({ title: question, confirmLabel }))) return
    software[flag] = true
    try {
      await version.send(apiSend('POST', path, null, { slow: true }))
      willRestart = true
      void noticeDialog(successText)
    } catch (error) {
      willRestart ||= isHubUnavailable(error)
      software[flag] = false
      void noticeDialog(`Error: ${reasonOf(error)}`)
    }
  }

  return software
}

const readVersion = () => apiJson<UpdateCheck>('/system/updates/check')

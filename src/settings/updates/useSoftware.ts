import { computed, reactive } from 'vue'
import { apiJson, apiSend } from '@/core/transport'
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
  const software = reactive({
    version: null as UpdateCheck | null,
    checking: false,
    installing: false,
    rollingBack: false,
    /** Only a hub that manages its containers can go back. */
    canRollBack: computed(() => info.record.hasDockerSocket === true),

    async check() {
      if (software.checking) return
      software.checking = true
      try {
        software.version = await apiJson<UpdateCheck>('/system/updates/check')
      } catch (error) {
        void noticeDialog(`Error: ${reasonOf(error)}`)
      } finally {
        software.checking = false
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

  /** Once the hub has begun, its button stays busy: what follows is a restart. */
  async function change(
    flag: 'installing' | 'rollingBack',
    wish: { path: string; question: string; confirmLabel: string; done: string },
  ) {
    const { path, question, confirmLabel, done } = wish
    if (software[flag] || !(await confirmDialog({ title: question, confirmLabel }))) return
    software[flag] = true
    try {
      await apiSend('POST', path, null, { slow: true })
      void noticeDialog(done)
    } catch (error) {
      software[flag] = false
      void noticeDialog(`Error: ${reasonOf(error)}`)
    }
  }

  void software.check()
  return software
}

import { useI18n } from 'vue-i18n'
import { onHubEvent } from '@/core/hubEvents'
import type { Scene } from '@/devices/model/types'
import { useToast } from '@/shell/useToast'
import { useToastStore } from '@/shell/useToastStore'

const TOAST_MS = 3000

/**
 * Shows a single toast for each run of a scene. If the run was started on this device, both the
 * tile and an event of the hub report it, in either order. Returns the handler for the tile's
 * `executed` event.
 */
export function useSceneRunToasts(onRun: () => void) {
  const { t } = useI18n()
  const toast = useToast()
  let toastId = ''
  let lastHubReport = { sceneName: '', at: -Infinity }
  let lastFailure = lastHubReport

  const isRecent = (run: typeof lastFailure, sceneName: string) =>
    run.sceneName === sceneName && Date.now() - run.at < TOAST_MS

  function showToast(success: boolean, message: string) {
    useToastStore().removeToast(toastId)
    toastId = toast[success ? 'success' : 'error'](message, TOAST_MS)
    onRun()
  }

  onHubEvent<{ sceneName: string; success: boolean }>(
    'scene:execution:completed',
    ({ sceneName, success }) => {
      if (!success && isRecent(lastFailure, sceneName)) return
      lastHubReport = { sceneName, at: Date.now() }
      showToast(
        success,
        `Scene "${sceneName}" executed ${success ? 'successfully' : 'with errors'}`,
      )
    },
  )

  return ({ sceneName }: Scene, success: boolean, refusal: string) => {
    // After a success, keep the hub's message, because it names the scene. After a failure, replace
    // the hub's message by the tile's, because only the tile's message has the reason.
    if (success && isRecent(lastHubReport, sceneName)) return
    if (!success) lastFailure = { sceneName, at: Date.now() }
    showToast(success, refusal || t('views.scenes.executionSuccess', { sceneName }))
  }
}

import { useI18n } from 'vue-i18n'
import { onHubEvent } from '@/core/hubEvents'
import type { Scene } from '@/devices/model/types'
import { useToast } from '@/shell/useToast'
import { useToastStore } from '@/shell/useToastStore'

const TOLD_MS = 3000

/**
 * Shows a toast when a scene has been run. Both the tile and an event of the hub report a run that
 * was started here, in any order; this shows only one toast for both. Returns the handler for the
 * tile's `executed` event.
 */
export function useToldRuns(onRun: () => void) {
  const { t } = useI18n()
  const toast = useToast()
  let told = ''
  let toldByHub = { sceneName: '', at: -Infinity }
  let refused = toldByHub

  const isRecent = (run: typeof refused, sceneName: string) =>
    run.sceneName === sceneName && Date.now() - run.at < TOLD_MS

  function tell(success: boolean, message: string) {
    useToastStore().removeToast(told)
    told = toast[success ? 'success' : 'error'](message, TOLD_MS)
    onRun()
  }

  onHubEvent<{ sceneName: string; success: boolean }>(
    'scene:execution:completed',
    ({ sceneName, success }) => {
      if (!success && isRecent(refused, sceneName)) return
      toldByHub = { sceneName, at: Date.now() }
      tell(success, `Scene "${sceneName}" executed ${success ? 'successfully' : 'with errors'}`)
    },
  )

  return ({ sceneName }: Scene, success: boolean, refusal: string) => {
    // For a success the hub's message is better, because it names the scene. For a failure the
    // tile's is, because it has the reason.
    if (success && isRecent(toldByHub, sceneName)) return
    if (!success) refused = { sceneName, at: Date.now() }
    tell(success, refusal || t('views.scenes.executionSuccess', { sceneName }))
  }
}

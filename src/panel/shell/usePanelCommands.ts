import { onScopeDispose, ref } from 'vue'
import { useRouter } from 'vue-router'
import { isNativeApp } from '@/core/shells'
import { onPanelCommand } from '../commands'
import { installAppUpdate } from './appUpdate'
import { setScreenBrightness } from './screenBrightness'

const SHOWN_MS = 5000

/** Handles the hub's commands to open a page, reload, set the brightness or update the app. */
export function usePanelCommands() {
  const router = useRouter()
  /** The progress of an update, shown for a few seconds. */
  const debugMessage = ref<string | null>(null)
  let timer: ReturnType<typeof setTimeout> | undefined

  function showDebug(text: string) {
    debugMessage.value = text
    clearTimeout(timer)
    timer = setTimeout(() => (debugMessage.value = null), SHOWN_MS)
  }
  onScopeDispose(() => clearTimeout(timer))

  onPanelCommand('navigate', ({ path }) => {
    // Only accept a path within this app. An address that begins with "//" would lead to another
    // website.
    if (typeof path === 'string' && /^\/(?![/\\])/.test(path)) void router.push(path)
  })
  onPanelCommand('reload', () => window.location.replace('/'))
  onPanelCommand('brightness', ({ value }) => {
    console.log('[TouchPanel] Brightness command:', value)
    if (value !== undefined && Number.isFinite(Number(value))) {
      setScreenBrightness(Number(value) / 100)
    }
  })
  onPanelCommand('update', async () => {
    if (!isNativeApp()) return
    showDebug('Downloading update…')
    try {
      await installAppUpdate('yavo-update.apk', {
        onDownload: () => showDebug('Downloading APK…'),
        onInstall: () => showDebug('Installing update…'),
      })
    } catch (error) {
      showDebug(`Update failed: ${(error as Error).message || 'unknown error'}`)
    }
  })

  return { debugMessage }
}

/*
 * Holds the state of the hub's backups and runs the actions on them, showing results and errors in
 * dialogs. Creating a backup leads straight on to downloading it. A restore takes `restoreState`
 * from `none` through `checking` and `sending` to `sent`, and the next connection to the hub sets
 * it back. The home's stores are reloaded by a listener that doesn't belong to the composable's
 * own state.
 */
import { reactive, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { onHubConnect } from '@/core/hubEvents'
import { isCloudMode } from '@/core/runtimeConfig'
import { sameSession } from '@/core/session'
import { hasEnding } from '@/core/shells'
import { isHubUnavailable } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
import { useDashboardStore } from '@/dashboards/useDashboardStore'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { saveFile } from '@/shell/saveFile'
import { useSystemStore } from '@/shell/useSystemStore'
import { confirmDialog, noticeDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import {
  backupEndings,
  checkBackup,
  createBackup,
  deleteBackup,
  listBackups,
  downloadBackup,
  restoreBackup,
  type BackupFile,
} from './backups'
import { restoreNotes } from './restoreNotes'

const HOME_ONLY = 'Backup files can only be uploaded and downloaded while you are at home'

/** The hub's backups, and functions to create, download, delete and restore one. */
export function useBackups() {
  const { t } = useI18n()
  const backups = useHubRecord<BackupFile[]>({
    initial: [],
    shallow: true,
    load: listBackups,
    log: '[SettingsBackup] Failed to load backups:',
  })
  const creating = ref(false)
  // Keeps the names of the files being downloaded, so different files can download at the same
  // time, but a second request for the same one is ignored.
  const downloadingFiles = reactive(new Set<string>())
  /** With `sent`, the hub has received the file and restarts. */
  const restoreState = ref<'none' | 'checking' | 'sending' | 'sent'>('none')
  // Only `sent` is reset. If a reconnect also ended `checking` or `sending`, a second restore
  // could start while the first is still under way.
  onHubConnect(() => {
    if (restoreState.value === 'sent') restoreState.value = 'none'
  })

  const showError = (error: unknown) => noticeDialog(`${t('common.error')}: ${reasonOf(error)}`)

  async function create() {
    if (creating.value) return
    creating.value = true
    try {
      const { filename } = await backups.send(createBackup())
      await noticeDialog(t('views.settingsBackup.backupCreated'))
      // Neither the reload nor the download is awaited, so `creating` becomes false without
      // waiting for a large file.
      void backups.reload()
      void download(filename)
    } catch (error) {
      void showError(error)
    } finally {
      creating.value = false
    }
  }

  async function download(filename: string) {
    if (downloadingFiles.has(filename)) return
    downloadingFiles.add(filename)
    try {
      // The cloud's relay only carries text, and the home's files must not get to the cloud
      // service.
      if (isCloudMode()) throw new Error(HOME_ONLY)
      await saveFile(await downloadBackup(filename), filename)
    } catch (error) {
      // In cloud mode, the error thrown above ends up here too. After `create`, this means that
      // the backup exists on the hub although its download is refused.
      void noticeDialog(`${t('views.settingsBackup.downloadFailed')}: ${reasonOf(error)}`)
    } finally {
      downloadingFiles.delete(filename)
    }
  }

  async function remove(filename: string) {
    const isSure = await confirmDialog({
      title: t('views.settingsBackup.deleteConfirm', { filename }),
      confirmLabel: t('common.delete'),
      danger: true,
    })
    if (!isSure) return
    try {
      await backups.send(deleteBackup(filename))
      await noticeDialog(t('views.settingsBackup.backupDeleted'))
      await backups.reload()
    } catch (error) {
      void showError(error)
    }
  }

  async function restoreFrom(file: File) {
    // Stays closed after a successful upload as well, until the hub has connected again.
    if (restoreState.value !== 'none') return
    if (isCloudMode()) return noticeDialog(HOME_ONLY)
    if (!hasEnding(file, backupEndings)) {
      const endings = backupEndings.replaceAll(',', ', ')
      return noticeDialog(t('views.settingsBackup.selectBackupFile'), endings)
    }
    const isSameSession = sameSession()
    restoreState.value = 'checking'
    // If the check itself fails, the reason of the failure becomes the notes. The question is
    // still asked, so the user can read the reason and decide whether to restore anyway.
    const notes = await checkBackup(file).then((check) => restoreNotes(t, check), reasonOf)
    const isSure = await confirmDialog({
      title: t('views.settingsBackup.confirmRestore'),
      message: notes,
      danger: true,
    })
    // The check and the question can take a while. If the session has ended by then, even a yes
    // doesn't count, because the file could otherwise go to another user's home.
    if (!isSure || !isSameSession()) {
      restoreState.value = 'none'
      return
    }
    restoreState.value = 'sending'
    try {
      await restoreBackup(file)
      restoreState.value = 'sent'
      // Called after the upload, so that a reconnect during it doesn't use up the one reload.
      reloadHomeAfterRestart()
      void noticeDialog(t('views.settingsBackup.restoreInitiated'))
    } catch (error) {
      // Lets the user try again.
      restoreState.value = 'none'
      // Perhaps only the response was lost, and the hub is restoring the backup after all.
      if (isHubUnavailable(error)) reloadHomeAfterRestart()
      void showError(error)
    }
  }

  return {
    backups,
    creating,
    downloadingFiles,
    restoreState,
    create,
    download,
    remove,
    restoreFrom,
  }
}

/**
 * Loads the home's data again when the hub is back, because the stores still have what was there
 * before the restore. This also works if the user has left the page meanwhile.
 */
function reloadHomeAfterRestart() {
  // The listener removes itself at the first connection, so later reconnects don't load everything
  // again. The three loads run side by side, and none waits for another.
  const stopListening = onHubConnect(() => {
    stopListening()
    void useEntitiesStore().refresh()
    void useDashboardStore().loadDashboards()
    void useSystemStore().load()
  })
}

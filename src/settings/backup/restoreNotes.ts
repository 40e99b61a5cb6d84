/*
 * Turns the result of a backup check into plain text with up to three blocks: warnings, the
 * backup's version and date, and a note if it is incompatible. A block that doesn't apply is left
 * out, so a check without findings gives an empty string.
 */
import type { Translate } from '@/locales/vue-i18n'
import { localTime, type BackupCheck } from './backups'

/** Returns what the user should know before a backup replaces everything. */
export function restoreNotes(t: Translate, check: BackupCheck): string {
  const { warnings, metadata, compatible } = check
  const blocks: string[][] = []
  if (warnings.length > 0) {
    blocks.push([
      `⚠️ ${t('views.settingsBackup.validationWarnings')}:`,
      ...warnings.map((warning) => `• ${warning}`),
    ])
  }
  if (metadata) {
    blocks.push([
      `${t('views.settingsBackup.backupInfo')}:`,
      `• ${t('views.settingsBackup.backupVersion')}: v${metadata.version ?? '?'}`,
      `• ${t('views.settingsBackup.backupDate')}: ${localTime(metadata.timestamp ?? '?')}`,
    ])
  }
  if (!compatible) blocks.push([`🚫 ${t('views.settingsBackup.incompatibleWarning')}`])
  // One line break separates the lines of a block, an empty line the blocks.
  return blocks.map((lines) => lines.join('\n')).join('\n\n')
}

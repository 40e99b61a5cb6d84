/*
 * Loads and saves the two disk limits through the shared settings form. Until the hub's values
 * have loaded, the form shows 80 and 90 percent.
 */
import { useI18n } from 'vue-i18n'
import { apiSend } from '@/core/transport'
import { readRecord } from '@/core/useHubRecord'
import { useSettingsForm, type SettingsForm } from '../frame/useSettingsForm'

export interface MonitorThresholds {
  diskWarningPercent: number
  diskCriticalPercent: number
}

const initial: MonitorThresholds = { diskWarningPercent: 80, diskCriticalPercent: 90 }
const path = '/system/monitor/thresholds'

/** How full the hub's disk has to be for a warning, in percent. */
export function useThresholds(): SettingsForm<MonitorThresholds> {
  const { t } = useI18n()
  return useSettingsForm({
    initial,
    load: () => readRecord(path, initial),
    // The fields are picked one by one, so that other fields in the hub's record aren't sent back
    // with them.
    save: ({ diskWarningPercent, diskCriticalPercent }) =>
      apiSend('POST', path, {
        diskWarningPercent,
        diskCriticalPercent,
      } satisfies MonitorThresholds),
    successText: () => t('views.settingsSystem.monitoringSettingsSaved'),
  })
}

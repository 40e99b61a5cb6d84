import { useI18n } from 'vue-i18n'
import { apiJson, apiSend } from '@/core/transport'
import { readRecord, useHubRecord, type HubRecord } from '@/core/useHubRecord'
import { noticeDialog } from '@/ui/confirmDialog'
import { useSettingsForm, type SettingsForm } from '../../frame/useSettingsForm'

export interface TimeSettings {
  automatic: boolean
  /** An IANA name such as `Europe/London`. */
  timezone: string
  ntpServers: string[]
}

const path = '/system/time'
const initial: TimeSettings = { automatic: true, timezone: 'UTC', ntpServers: [] }

/**
 * The hub's time settings. A wrong time upsets every schedule, so the result of saving is shown in
 * a dialog that can't be overlooked.
 */
export function useTimeSettings(): SettingsForm<TimeSettings> {
  const { t } = useI18n()
  return useSettingsForm({
    initial,
    load: () => readRecord(path, initial),
    save: (time) => apiSend('POST', path, time),
    successText: () => t('views.settingsSystem.timeSettingsSaved'),
    status: { text: '', tone: 'neutral', clear() {}, show: (text) => void noticeDialog(text) },
  })
}

const commonZones = [
  'UTC',
  'Europe/London',
  'Europe/Paris',
  'Europe/Berlin',
  'America/New_York',
  'America/Chicago',
  'America/Los_Angeles',
  'Asia/Tokyo',
  'Australia/Sydney',
]

/**
 * The time zones that the hub knows. If they can't be loaded, the list has only the most common
 * ones.
 */
export function useTimezones(): HubRecord<{ names: string[] }> {
  return useHubRecord({
    initial: { names: [] as string[] },
    async load() {
      try {
        const answer = await apiJson('/system/timezones')
        const names = Array.isArray(answer) ? answer.filter((name) => typeof name === 'string') : []
        return { names: names.length > 0 ? names : commonZones }
      } catch (error) {
        console.error('Error loading timezones:', error)
        return { names: commonZones }
      }
    },
  })
}

export const parseServers = (text: string): string[] =>
  text
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean)

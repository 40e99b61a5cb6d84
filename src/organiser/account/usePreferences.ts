import { useI18n } from 'vue-i18n'
import { eachLimited } from '@/core/async'
import { useLocaleStore } from '@/locales/useLocaleStore'
import { useSettingsForm } from '@/settings/frame/useSettingsForm'
import { useNotificationsStore } from '@/shell/notifications/useNotificationsStore'
import { useThemeStore } from '@/shell/useThemeStore'
import type { Account } from './useAccount'
import { useFormStatus } from './useFormStatus'

const initial = {
  theme: 'system' as 'system' | 'light' | 'dark',
  language: 'en',
  temperatureUnit: 'celsius',
  notifyEmail: true,
  notifyPush: true,
  notifyDeviceAlerts: true,
}
export type Preferences = typeof initial

/**
 * The form for the user's preferences. Theme and language are stored on this device, the others on
 * the hub.
 */
export function usePreferences(account: Account) {
  const { t } = useI18n()
  const theme = useThemeStore()
  const locale = useLocaleStore()
  const notifications = useNotificationsStore()
  let lastSaved = initial

  async function load(): Promise<Preferences> {
    const [{ preferences }] = await Promise.all([account.read(), notifications.fetchPreferences()])
    const kinds = notifications.preferences
    const alerts = kinds.find(({ notification_type }) => notification_type === 'device_alert')
    lastSaved = {
      theme: theme.choice(),
      language: locale.currentLocale,
      temperatureUnit: preferences?.temperatureUnit === 'fahrenheit' ? 'fahrenheit' : 'celsius',
      notifyEmail: kinds.length === 0 || kinds.some(({ email_enabled }) => email_enabled),
      notifyPush: kinds.length === 0 || kinds.some(({ push_enabled }) => push_enabled),
      notifyDeviceAlerts: alerts?.in_app_enabled ?? true,
    }
    return { ...lastSaved }
  }

  /**
   * Sends only the settings that were changed here, because each type of notification can also be
   * configured on its own.
   */
  async function saveNotifications({ notifyEmail, notifyPush, notifyDeviceAlerts }: Preferences) {
    const updates = notifications.preferences.map(({ notification_type: notificationType }) => ({
      notificationType,
      ...(notifyEmail !== lastSaved.notifyEmail && { emailEnabled: notifyEmail }),
      ...(notifyPush !== lastSaved.notifyPush && { pushEnabled: notifyPush }),
      ...(notificationType === 'device_alert' &&
        notifyDeviceAlerts !== lastSaved.notifyDeviceAlerts && {
          inAppEnabled: notifyDeviceAlerts,
        }),
    }))
    const changed = updates.filter((update) => Object.keys(update).length > 1)
    await eachLimited(changed, 3, notifications.updatePreferences)
  }

  async function save(wanted: Preferences) {
    try {
      if (wanted.language !== locale.currentLocale) await locale.setLocale(wanted.language)
      if (wanted.theme !== theme.choice()) theme.choose(wanted.theme)
      const { temperatureUnit } = wanted
      const { preferences } = account.stored.value
      if (preferences) {
        await account.save({
          preferences: { ...preferences, theme: wanted.theme, temperatureUnit },
        })
      }
      await saveNotifications(wanted)
      // The hub replaces all preferences at once, so the unit can't be saved without the stored ones.
      if (!preferences && temperatureUnit !== lastSaved.temperatureUnit) {
        throw new Error('The hub does not return the preferences')
      }
      lastSaved = { ...wanted }
    } catch (error) {
      console.error('[Account] Failed to save preferences:', error)
      throw new Error(t('views.account.preferencesError'), { cause: error })
    }
  }

  return useSettingsForm<Preferences>({
    initial: { ...initial, theme: theme.choice(), language: locale.currentLocale },
    load,
    save,
    saved: () => t('views.account.preferencesSuccess'),
    status: useFormStatus(),
  })
}

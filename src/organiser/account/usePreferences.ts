import { useI18n } from 'vue-i18n'
import { eachLimited } from '@/core/async'
import { useLocaleStore } from '@/locales/useLocaleStore'
import { useSettingsForm } from '@/settings/frame/useSettingsForm'
import { notificationTypes } from '@/shell/notifications/types'
import { useNotificationsStore } from '@/shell/notifications/useNotificationsStore'
import { useThemeStore } from '@/shell/useThemeStore'
import type { Account } from './useAccount'
import { useFormStatus } from './useFormStatus'

const defaultPreferences = {
  theme: 'system' as 'system' | 'light' | 'dark',
  language: 'en',
  temperatureUnit: 'celsius',
  notifyEmail: true,
  notifyPush: true,
  notifyDeviceAlerts: true,
}
export type Preferences = typeof defaultPreferences

/**
 * The form for the user's preferences. Theme and language are stored on this device, all other
 * preferences on the hub.
 */
export function usePreferences(account: Account) {
  const { t } = useI18n()
  const theme = useThemeStore()
  const locale = useLocaleStore()
  const notifications = useNotificationsStore()
  let lastSaved = defaultPreferences

  async function load(): Promise<Preferences> {
    const [{ preferences }] = await Promise.all([account.read(), notifications.fetchPreferences()])
    const notificationTypes = notifications.preferences
    const deviceAlerts = notificationTypes.find(
      ({ notification_type }) => notification_type === 'device_alert',
    )
    lastSaved = {
      theme: theme.chosenMode(),
      language: locale.currentLocale,
      temperatureUnit: preferences?.temperatureUnit === 'fahrenheit' ? 'fahrenheit' : 'celsius',
      notifyEmail:
        notificationTypes.length === 0 ||
        notificationTypes.some(({ email_enabled }) => email_enabled),
      notifyPush:
        notificationTypes.length === 0 ||
        notificationTypes.some(({ push_enabled }) => push_enabled),
      notifyDeviceAlerts: deviceAlerts?.in_app_enabled ?? true,
    }
    return { ...lastSaved }
  }

  /**
   * Sends only what the user has changed in this form. The switch for e-mails, for example, applies
   * to all types of notification, so sending it unchanged would overwrite what was set for a single
   * type.
   */
  async function saveNotifications({ notifyEmail, notifyPush, notifyDeviceAlerts }: Preferences) {
    const listedTypes = notifications.preferences.map((item) => item.notification_type)
    // Some hubs have no list for a new user yet.
    const types = listedTypes.length > 0 ? listedTypes : notificationTypes
    const updates = types.map((notificationType) => ({
      notificationType,
      ...(notifyEmail !== lastSaved.notifyEmail && { emailEnabled: notifyEmail }),
      ...(notifyPush !== lastSaved.notifyPush && { pushEnabled: notifyPush }),
      ...(notificationType === 'device_alert' &&
        notifyDeviceAlerts !== lastSaved.notifyDeviceAlerts && {
          inAppEnabled: notifyDeviceAlerts,
        }),
    }))
    const updatesToSend = updates.filter((update) => Object.keys(update).length > 1)
    await eachLimited(updatesToSend, 3, notifications.updatePreferences)
  }

  async function save(newPreferences: Preferences) {
    try {
      if (newPreferences.language !== locale.currentLocale)
        await locale.setLocale(newPreferences.language)
      if (newPreferences.theme !== theme.chosenMode()) theme.chooseMode(newPreferences.theme)
      const { temperatureUnit } = newPreferences
      const { preferences } = account.storedProfile.value
      if (preferences) {
        await account.save({
          preferences: { ...preferences, theme: newPreferences.theme, temperatureUnit },
        })
      }
      await saveNotifications(newPreferences)
      // The hub replaces all preferences at once. If it refused to return them, saving only the
      // temperature unit would delete all others. So report an error instead.
      if (!preferences && temperatureUnit !== lastSaved.temperatureUnit) {
        throw new Error('The hub does not return the preferences')
      }
      lastSaved = { ...newPreferences }
    } catch (error) {
      console.error('[Account] Failed to save preferences:', error)
      throw new Error(t('views.account.preferencesError'), { cause: error })
    }
  }

  return useSettingsForm<Preferences>({
    initial: { ...defaultPreferences, theme: theme.chosenMode(), language: locale.currentLocale },
    load,
    save,
    successText: () => t('views.account.preferencesSuccess'),
    status: useFormStatus(),
  })
}

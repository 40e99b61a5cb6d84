/*
 * Provides the same set of texts in two ways: `englishTexts` is a constant, and `translatedTexts`
 * builds the set with a translate function. Both get their choices of duration from `durations`,
 * so they offer the same values and differ only in the labels.
 */
import type { Translate } from '@/locales/vue-i18n'

/**
 * The texts for the list of users. The list is on two pages: translated in the settings, and in
 * English at `/users`.
 */
export interface UserTexts {
  title: string
  installerAccess: string
  addUser: string
  loading: string
  noEmail: string
  installerDescription: string
  duration: string
  /**
   * `value` is in minutes.
   */
  durations: { value: number; label: string }[]
  cancel: string
  generate: string
  generating: string
  generated: string
  username: string
  password: string
  expiresIn: string
  shareHint: string
  done: string
}

/**
 * The order matters, because labels are matched by position. Whoever adds or moves a value must
 * change the labels in both sets of texts too.
 */
const MINUTES = [60, 120, 240, 1440]
/**
 * Pairs each value with the label at the same position: the second label, "2 Hours", gets 120. A
 * missing label would be undefined without a type error, because of the `!`, and a surplus one is
 * dropped.
 */
const durations = (...labels: string[]) =>
  MINUTES.map((value, index) => ({ value, label: labels[index]! }))

export const englishTexts: UserTexts = {
  title: 'Users',
  installerAccess: 'Installer Access',
  addUser: 'Add User',
  loading: 'Loading users...',
  noEmail: 'No email',
  installerDescription:
    'Generate a temporary account for an installer. This account will automatically expire.',
  duration: 'Duration',
  durations: durations('1 Hour', '2 Hours', '4 Hours', '24 Hours'),
  cancel: 'Cancel',
  generate: 'Generate Access',
  generating: 'Generating...',
  generated: 'Access Generated Successfully',
  username: 'Username',
  password: 'Password',
  expiresIn: 'Expires in',
  shareHint:
    'Share these credentials with the installer. They will be valid for the selected duration.',
  done: 'Done',
}

/**
 * Translates at the time of the call. To follow a change of language, it has to be called again,
 * for example in a computed value.
 */
export const translatedTexts = (t: Translate): UserTexts => ({
  title: t('views.settingsUsers.usersManagement'),
  installerAccess: t('views.settingsUsers.installerAccess'),
  addUser: t('views.settingsUsers.addUser'),
  loading: t('views.settingsUsers.usersLoading'),
  noEmail: t('views.settingsUsers.noEmail'),
  installerDescription: t('views.settingsUsers.installerDescription'),
  duration: t('views.settingsUsers.installerDuration'),
  durations: durations(
    t('views.settingsUsers.oneHour'),
    t('views.settingsUsers.twoHours'),
    t('views.settingsUsers.fourHours'),
    t('views.settingsUsers.twentyFourHours'),
  ),
  cancel: t('common.cancel'),
  generate: t('views.settingsUsers.generateAccess'),
  generating: t('views.settingsUsers.generating'),
  generated: t('views.settingsUsers.accessGenerated'),
  username: t('views.settingsUsers.installerUsername'),
  password: t('views.settingsUsers.installerPassword'),
  expiresIn: t('views.settingsUsers.expiresIn'),
  shareHint: t('views.settingsUsers.shareCredentials'),
  done: t('views.settingsUsers.done'),
})

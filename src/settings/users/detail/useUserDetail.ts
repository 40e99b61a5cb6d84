import { shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isSameValue } from '@/core/mergeOwnChanges'
import { isRecord, fillDefaults, omitStillEmpty } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import type { UserRole } from '@/core/user'
import { useSettingsForm } from '../../frame/useSettingsForm'
import { userDefaults, type HubUser } from '../types'

export interface Preferences {
  theme: string
  notificationsEnabled: boolean
  emailNotificationsEnabled: boolean
  /** Preferences of other clients are kept as they are. */
  [key: string]: unknown
}

export interface UserForm extends Omit<HubUser, 'preferences'> {
  preferences: Preferences
  /** Null unless the user is entering a new password. */
  password: string | null
}

const preferenceDefaults: Preferences = {
  theme: 'system',
  notificationsEnabled: true,
  emailNotificationsEnabled: false,
}

const initial: UserForm = {
  id: '',
  ...userDefaults,
  imageUrl: '',
  preferences: preferenceDefaults,
  password: null,
}

/** Loads a user's account: `form` is being edited, and `storedUser` is what the hub has. */
export function useUserDetail(id: string) {
  const path = apiPath`/users/${id}`
  const storedUser = shallowRef<UserForm>(initial)
  let hasSentPreferences = false

  const form = useSettingsForm<UserForm>({
    initial,
    async load() {
      if (!id) throw new Error('Invalid user ID')
      const answer = await apiJson<HubUser>(path)
      if (!isRecord(answer)) throw new Error("The hub doesn't know this user")
      const user = fillDefaults(answer as HubUser, userDefaults)
      hasSentPreferences = isRecord(user.preferences)
      const preferences = { ...preferenceDefaults, ...user.preferences }
      const auth = useAuthStore()
      // If the user has changed their own role here and the response got lost, `auth` still has the
      // old role. Store the new one, because only administrators may send a role: otherwise the hub
      // would refuse the next save.
      if (auth.user?.id === id && user.role && user.role !== auth.user.role) {
        auth.user = { ...auth.user, role: user.role as UserRole }
      }
      storedUser.value = { ...user, imageUrl: user.imageUrl ?? '', preferences, password: null }
      return structuredClone(storedUser.value)
    },
    async save(record) {
      const { preferences, password } = record
      const { fullName, email, role } = omitStillEmpty(record, storedUser.value)
      // If the hub didn't send the preferences, unchanged defaults must not replace stored ones.
      const hasPreferences = hasSentPreferences || !isSameValue(preferences, preferenceDefaults)
      const auth = useAuthStore()
      await apiSend('PUT', path, {
        full_name: fullName,
        email,
        ...(hasPreferences && { preferences }),
        ...(auth.isAdmin ? { role } : {}),
      })
      if (auth.user?.id === id) {
        const { user } = auth
        auth.user = {
          ...user,
          name: fullName ?? user.name,
          email: email ?? user.email,
          role: (role ?? user.role) as UserRole,
        }
      }
      if (password) await apiSend('PUT', `${path}/password`, { password })
      // The new password is saved, so clear it. Otherwise, if the user enters the same password
      // again, it would count as unchanged and not be sent.
      record.password = null
      storedUser.value = { ...record }
    },
    successText: () => 'Changes saved',
  })
  return { form, storedUser }
}

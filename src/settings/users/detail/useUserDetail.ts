import { shallowRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { isRecord, withDefaults } from '@/core/hubList'
import { withOwnChanges } from '@/core/ownChanges'
import { apiJson, apiSend } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useSettingsForm } from '../../frame/useSettingsForm'
import { userDefaults, type HubUser } from '../types'

export interface Preferences {
  theme: string
  notificationsEnabled: boolean
  emailNotificationsEnabled: boolean
  /** What other clients keep there stays as it is. */
  [key: string]: unknown
}

export interface UserForm extends Omit<HubUser, 'preferences'> {
  preferences: Preferences
  /** Null while no new one is being typed. */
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

/** One account as it is being edited, beside what the hub has of it. */
export function useUserDetail(id: string) {
  const path = apiPath`/users/${id}`
  const stored = shallowRef<UserForm>(initial)

  async function read(): Promise<UserForm> {
    if (!id) throw new Error('Invalid user ID')
    const answer = await apiJson<HubUser>(path)
    if (!isRecord(answer)) throw new Error('The hub knows nothing of this user')
    const user = withDefaults(answer as HubUser, userDefaults)
    const preferences = { ...preferenceDefaults, ...user.preferences }
    return { ...user, imageUrl: user.imageUrl ?? '', preferences, password: null }
  }

  const form = useSettingsForm<UserForm>({
    initial,
    async load() {
      stored.value = await read()
      return structuredClone(stored.value)
    },
    async save(record) {
      const sent = JSON.stringify(record)
      const mine = JSON.parse(sent) as UserForm
      const merged = withOwnChanges(await read(), stored.value, mine)
      const { fullName, email, preferences, role } = merged
      const { isAdmin } = useAuthStore()
      await apiSend('PUT', path, {
        full_name: fullName,
        email,
        preferences,
        ...(isAdmin ? { role } : {}),
      })
      stored.value = { ...mine, password: null }
      if (mine.password) await apiSend('PUT', `${path}/password`, { password: mine.password })
      // What was typed meanwhile is still to be saved.
      if (JSON.stringify(form.record) === sent) await form.reload()
    },
    saved: () => 'Changes saved',
  })
  return { form, stored }
}

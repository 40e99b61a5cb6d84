/*
 * Reads the signed-in user's account from the hub and saves changes to it. `readProfile` fetches
 * the record, `profileOf` fills its gaps, and `storedProfile` keeps the result, while the form
 * edits a copy. `save` takes the id and the unchanged fields from `storedProfile`, so `read`
 * should have finished before.
 */
import { shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { apiPath } from '@/core/apiPath'
import { isRecord, omitStillEmpty } from '@/core/parseRecords'
import { apiJson, apiSend, isHubUnavailable } from '@/core/transport'
import { useAuthStore } from '@/core/useAuthStore'
import { useSettingsForm } from '@/settings/frame/useSettingsForm'
import type { AccountRecord, Profile } from './types'
import { useFormStatus } from './useFormStatus'

export type Account = ReturnType<typeof useAccount>

/** The account of the signed-in user, and the form to edit it. */
export function useAccount() {
  const { t } = useI18n()
  const auth = useAuthStore()
  /** The profile that the hub has. What the user is typing is in `form`. */
  const storedProfile = shallowRef<Profile>({ ...profileOf(auth.user ?? { id: '' }), username: '' })

  async function read(): Promise<Profile> {
    storedProfile.value = await readProfile()
    // The copy keeps edits in the form, even nested ones, out of `storedProfile`.
    return structuredClone(storedProfile.value)
  }

  async function save(changes: Partial<Profile>): Promise<void> {
    const { id, fullName, email } = storedProfile.value
    // Name and email go along even if the caller changes only the preferences. `changes` comes
    // last, so new values win.
    const fields = omitStillEmpty({ fullName, email, ...changes }, storedProfile.value)
    const { fullName: full_name, ...otherFields } = fields
    await apiSend('PUT', apiPath`/users/${id}`, { full_name, ...otherFields })
    // Reached only if the request succeeded, so a failed save leaves the old profile in place.
    storedProfile.value = { ...storedProfile.value, ...changes }
    // Show the new name in the menus at once.
    if (auth.user?.id === id) {
      const { name, email: oldEmail } = auth.user
      auth.user = { ...auth.user, name: full_name ?? name, email: fields.email ?? oldEmail }
    }
  }

  const form = useSettingsForm<Profile>({
    initial: storedProfile.value,
    load: read,
    save: ({ fullName, email, phone, bio }) => save({ fullName, email, phone, bio }),
    successText: () => t('views.account.profileSuccess'),
    status: useFormStatus(),
  })

  return { storedProfile, form, read, save }
}

async function readProfile(): Promise<Profile> {
  const account = await apiJson<AccountRecord>('/users/me')
  if (!isRecord(account) || !account.id) throw new Error("The hub doesn't know this user")
  // Null counts as an answer and becomes `{}`. Only a missing field leads to the second request.
  if (account.preferences !== undefined) return profileOf(account)
  try {
    const { preferences } = await apiJson<AccountRecord>(apiPath`/users/${account.id}`)
    return profileOf({ ...account, preferences })
  } catch (error) {
    // An unreachable hub hasn't refused anything, so this mustn't end as `preferences: null`.
    if (isHubUnavailable(error)) throw error
    console.warn('[Account] The hub does not tell the preferences:', error)
    return { ...profileOf(account), preferences: null }
  }
}

/**
 * `||` also replaces empty strings: a record with the id 7, an empty `username` and the `name`
 * "Guest" gets the username "7" and the full name "Guest".
 */
const profileOf = (account: AccountRecord): Profile => ({
  id: String(account.id),
  username: account.username || String(account.id),
  fullName: account.fullName || account.name || '',
  email: account.email ?? '',
  phone: account.phone ?? '',
  bio: account.bio ?? '',
  role: account.role ?? '',
  createdAt: account.createdAt ?? '',
  lastLogin: account.lastLogin || account.lastLoginAt || '',
  preferences: account.preferences ?? {},
})

import type { UserRole } from '@/core/user'

/** A user's account, as administrators see it. */
export interface HubUser {
  id: string
  username: string
  fullName: string
  email: string
  /** Hubs may know roles that this client doesn't. */
  role: UserRole | (string & {})
  imageUrl?: string | null
  preferences?: Record<string, unknown> | null
}

export const userDefaults = { username: '', fullName: '', email: '', role: '' }

export const displayNameOf = ({ fullName, username }: Pick<HubUser, 'fullName' | 'username'>) =>
  fullName || username

/**
 * The roles to choose from. `installer` is missing, because installers only get temporary accounts.
 */
export const roleOptions = [
  { value: 'admin', label: 'Admin' },
  { value: 'resident', label: 'Resident' },
  { value: 'guest', label: 'Guest' },
  { value: 'service', label: 'Service' },
]

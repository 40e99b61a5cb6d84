/** The response to `/users/me`. Some fields are missing on some hubs. */
export interface AccountRecord {
  id: string
  username?: string
  fullName?: string
  name?: string
  email?: string
  phone?: string | null
  bio?: string | null
  role?: string
  createdAt?: string | null
  lastLogin?: string | null
  lastLoginAt?: string | null
  preferences?: Record<string, unknown> | null
}

export interface Profile {
  id: string
  username: string
  fullName: string
  email: string
  phone: string
  bio: string
  role: string
  /** Empty if the hub doesn't send it. */
  createdAt: string
  lastLogin: string
  /**
   * Null if the hub refused to return the preferences. `usePreferences` then saves none, because
   * the hub replaces all its stored preferences at once.
   */
  preferences: Record<string, unknown> | null
}

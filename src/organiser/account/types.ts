/** One's own account, as the hub answers it. Hubs differ in what they know of a person. */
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
  /** Empty where the hub doesn't tell. */
  createdAt: string
  lastLogin: string
  /** Null where the hub refused to tell: they aren't sent then, since that would replace its own. */
  preferences: Record<string, unknown> | null
}

/**
 * Describes a user, whose role is limited to five fixed names.
 */
export type UserRole = 'admin' | 'resident' | 'guest' | 'service' | 'installer'

export interface User {
  id: string
  name: string
  email: string
  role: UserRole
}

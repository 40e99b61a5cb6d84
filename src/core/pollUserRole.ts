import type { ShallowRef } from 'vue'
import { hubOnline } from './hubEvents'
import { refreshWhenVisible } from './refreshWhenVisible'
import { isCloudMode } from './runtimeConfig'
import { sameSession } from './session'
import { apiJson } from './transport'
import type { User } from './user'

const POLL_INTERVAL_MS = 60_000

/**
 * Keeps the user's role up to date. It has to be polled, because the hub sends no event when an
 * administrator changes it.
 */
export function pollUserRole(user: ShallowRef<User | null>) {
  async function readRole() {
    // Don't send the token while there is no connection: the device may be in another network,
    // where another hub can have this address.
    if (!user.value || !hubOnline.value) return
    const isSameSession = sameSession()
    const path = isCloudMode() ? '/auth/me' : '/users/me'
    const currentUser = await apiJson<Partial<User> | null>(path).catch(() => null)
    const knownUser = user.value
    // While the relay is closed, the response comes from the cloud service. The user has another
    // account there, with another id, so its role is ignored.
    if (!isSameSession() || !knownUser || String(currentUser?.id) !== String(knownUser.id)) return
    if (currentUser?.role && currentUser.role !== knownUser.role)
      user.value = { ...knownUser, role: currentUser.role }
  }
  refreshWhenVisible(() => void readRole(), POLL_INTERVAL_MS)
}

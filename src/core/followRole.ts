import type { ShallowRef } from 'vue'
import { hubOnline } from './hubEvents'
import { onReturn } from './onReturn'
import { isCloudMode } from './runtimeConfig'
import { sameSession } from './session'
import { apiJson } from './transport'
import type { User } from './user'

const ROLE_MS = 60_000

/** No event tells whoever was made an administrator meanwhile, or a guest. */
export function followRole(user: ShallowRef<User | null>) {
  async function readRole() {
    // In another network somebody else may have the hub's address.
    if (!user.value || !hubOnline.value) return
    const isSame = sameSession()
    const path = isCloudMode() ? '/auth/me' : '/users/me'
    const told = await apiJson<Partial<User> | null>(path).catch(() => null)
    const known = user.value
    // Without a relay the cloud service answers for the hub, where the same person is another one.
    if (!isSame() || !known || String(told?.id) !== String(known.id)) return
    if (told?.role && told.role !== known.role) user.value = { ...known, role: told.role }
  }
  onReturn(() => void readRole(), ROLE_MS)
}

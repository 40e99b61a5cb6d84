import { reactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { latestWins } from '@/core/async'
import { hubList } from '@/core/hubList'
import { apiJson } from '@/core/transport'
import { useActions } from '@/ui/useActions'
import type { Cloud } from './useCloud'

export type ShareRole = 'viewer' | 'editor' | 'admin'

export interface CloudShare {
  userId: string
  name?: string
  email: string
  role: ShareRole
}

/** Other cloud accounts that may use this home. */
export function useCloudShares({ status }: Cloud) {
  const latest = latestWins()
  const adding = useActions(status)
  const removing = useActions(status)
  const state = reactive({ shares: [] as CloudShare[], adding, removing, add, remove })

  async function load() {
    const isLatest = latest()
    let shares: CloudShare[] = []
    try {
      const answer = await apiJson<{ shares?: unknown } | null>('/cloud/shares')
      shares = hubList<CloudShare>(answer?.shares ?? [], 'userId')
    } catch (error) {
      console.error('Error loading cloud shares:', error)
    }
    if (isLatest()) state.shares = shares
  }

  async function add(email: string, role: ShareRole) {
    const isDone = await adding.run(
      () => apiJson('/cloud/shares', { method: 'POST', body: JSON.stringify({ email, role }) }),
      'Share added',
    )
    if (isDone) void load()
    return isDone
  }

  async function remove({ userId }: CloudShare) {
    if (
      !(await removing.run(() => apiJson(apiPath`/cloud/shares/${userId}`, { method: 'DELETE' })))
    )
      return
    status.show('Share removed', 'good', Infinity)
    void load()
  }

  void load()
  return state
}

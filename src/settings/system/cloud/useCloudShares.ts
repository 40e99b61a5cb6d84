import { reactive, toRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import { useHubRecord } from '@/core/useHubRecord'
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
  const read = useHubRecord<CloudShare[]>({
    initial: [],
    async load() {
      const answer = await apiJson<{ shares?: unknown } | null>('/cloud/shares')
      return parseRecords<CloudShare>(answer?.shares ?? [], 'userId')
    },
    log: 'Error loading cloud shares:',
  })
  const adding = useActions(status)
  const removing = useActions(status)
  const state = reactive({ read, shares: toRef(read, 'record'), adding, removing, add, remove })

  async function add(email: string, role: ShareRole) {
    const isDone = await adding.run(
      () => read.send(apiSend('POST', '/cloud/shares', { email, role })),
      'Share added',
    )
    if (isDone) void read.reload()
    return isDone
  }

  async function remove({ userId }: CloudShare) {
    const path = apiPath`/cloud/shares/${userId}`
    if (!(await removing.run(() => read.send(apiSend('DELETE', path))))) return
    status.show('Share removed', 'good', Infinity)
    void read.reload()
  }

  return state
}

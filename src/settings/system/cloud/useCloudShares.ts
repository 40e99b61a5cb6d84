/*
 * Lists the accounts that share the home, and adds or removes them through requests sent with the
 * list's own record. The list isn't changed locally: after a successful request it is loaded again
 * from the hub. Messages go to the status line of the cloud section, which the caller passes in.
 */
import { reactive, toRef } from 'vue'
import { apiPath } from '@/core/apiPath'
import { parseRecords } from '@/core/parseRecords'
import { apiDelete, apiJson, apiSend } from '@/core/transport'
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
  const shareList = useHubRecord<CloudShare[]>({
    initial: [],
    // A null answer, or one without shares, gives an empty list.
    async load() {
      const answer = await apiJson<{ shares?: unknown } | null>('/cloud/shares')
      return parseRecords<CloudShare>(answer?.shares ?? [], 'userId')
    },
    log: 'Error loading cloud shares:',
  })
  const addAction = useActions(status)
  const removeAction = useActions(status)
  const state = reactive({
    shareList,
    shares: toRef(shareList, 'record'),
    addAction,
    removeAction,
    add,
    remove,
  })

  async function add(email: string, role: ShareRole) {
    const isDone = await addAction.run(
      () => shareList.send(apiSend('POST', '/cloud/shares', { email, role })),
      'Share added',
    )
    // The reload isn't awaited, so the caller gets its result before the list is up to date.
    if (isDone) void shareList.reload()
    return isDone
  }

  async function remove({ userId }: CloudShare) {
    const path = apiPath`/cloud/shares/${userId}`
    if (!(await removeAction.run(() => shareList.send(apiDelete(path))))) return
    status.show('Share removed', 'good', Infinity)
    void shareList.reload()
  }

  return state
}

import { ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { hubList } from '@/core/hubList'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'
import { userDefaults, type HubUser } from './types'

/** Who has an account at this hub. */
export function useUsers(fallback = 'Failed to load users') {
  const users = shallowRef<HubUser[]>([])
  const loading = ref(true)
  const error = ref('')
  const latest = latestWins()

  async function load(): Promise<void> {
    const isLatest = latest()
    loading.value = true
    try {
      const answer = hubList<HubUser>(await apiJson('/users'), 'id', userDefaults)
      if (!isLatest()) return
      users.value = answer
      error.value = ''
    } catch (reason) {
      if (isLatest()) error.value = (reason as Error).message || fallback
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  onSessionEnd(() => {
    latest.drop()
    users.value = []
  })
  void load()

  return { users, loading, error, load }
}

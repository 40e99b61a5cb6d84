import { defineStore } from 'pinia'
import { ref } from 'vue'
import { latestWins } from '@/core/async'
import { onSessionEnd, onSessionStart } from '@/core/session'
import { apiJson } from '@/core/transport'

const DEFAULT_NAME = 'Yavo'

/** The hub's name and picture. */
export const useSystemStore = defineStore('system', () => {
  const name = ref(DEFAULT_NAME)
  const imageUrl = ref<string>()
  const loading = ref(false)
  const loads = latestWins()

  onSessionEnd(() => {
    loads.drop()
    loading.value = false
    name.value = DEFAULT_NAME
    imageUrl.value = undefined
  })

  // The name and picture are reset when a session ends. `DefaultLayout` would load those of the
  // next hub only after up to ten minutes.
  onSessionStart(() => void load())

  async function load() {
    const isLatest = loads()
    loading.value = true
    try {
      const settings = await apiJson<{ name?: string; imageUrl?: string } | null>(
        '/system/settings',
      )
      if (!isLatest()) return
      name.value = settings?.name || DEFAULT_NAME
      imageUrl.value = settings?.imageUrl || undefined
    } catch (error) {
      console.error('Failed to load system settings:', error)
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  return { name, imageUrl, loading, load }
})

import { computed, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import { scopedPath } from '../scopedRoutes'
import { ApiError, hubErrorText } from '../transport'
import { useAuthStore } from '../useAuthStore'
import { fetchCloudHubs, type CloudHub } from './cloudHubs'
import { openCloudHub, openFailure } from './openCloudHub'

export type CloudHubs = ReturnType<typeof useCloudHubs>

/** Loads the hubs of the cloud account for a screen, and opens one of them. */
export function useCloudHubs() {
  const router = useRouter()
  const auth = useAuthStore()
  const { t } = useI18n()

  const hubs = shallowRef<CloudHub[]>([])
  const loading = ref(false)
  /** The id of the hub that is being opened. */
  const connecting = ref<string | null>(null)
  const failure = shallowRef<{ task: 'load' | 'open'; reason: Error } | null>(null)

  /**
   * Explains why the user was redirected to this list: the home that they wanted to open can't be
   * reached.
   */
  const redirectReason = computed(() => {
    if (!openFailure.value) return null
    const { hubId, reason } = openFailure.value
    const homeName = hubs.value.find(({ id }) => id === hubId)?.name
    const reasonText = hubErrorText(reason) || t('connect.connectFailed')
    return homeName ? `${homeName}: ${reasonText}` : reasonText
  })

  function reload() {
    openFailure.value = null
    return load()
  }

  async function load() {
    if (!auth.cloudAccessToken) return
    loading.value = true
    failure.value = null
    try {
      hubs.value = await fetchCloudHubs(auth.cloudAccessToken)
    } catch (reason) {
      fail('load', reason)
      // If the sign-in has expired, `fetchCloudUser` signs the user out, so that they can sign in
      // again. Otherwise each further attempt to load the list would fail, too.
      if (reason instanceof ApiError && reason.status === 401) await auth.fetchCloudUser()
    } finally {
      loading.value = false
    }
  }

  async function open({ id }: CloudHub) {
    if (!auth.cloudAccessToken) return
    connecting.value = id
    failure.value = null
    try {
      if (await openCloudHub(id)) await router.push(scopedPath(id, '/dashboards'))
    } catch (reason) {
      fail('open', reason)
    } finally {
      if (connecting.value === id) connecting.value = null
    }
  }

  function fail(task: 'load' | 'open', reason: unknown) {
    console.error(`[CloudHubs] Failed to ${task}:`, reason)
    failure.value = { task, reason: reason as Error }
  }

  return { hubs, loading, connecting, failure, redirectReason, load, reload, open }
}

import { computed } from 'vue'
import { useWebrtcStore } from '@/core/cloud/useWebrtcStore'
import { isCloudMode } from '@/core/runtimeConfig'

/**
 * False if the user is signed in to a cloud account but hasn't chosen one of its hubs yet. Then no
 * hub can be reached.
 */
export function useHasHome() {
  const relay = useWebrtcStore()
  return computed(() => relay.hubId !== null || !isCloudMode())
}

import { computed } from 'vue'
import { useWebrtcStore } from '@/core/cloud/useWebrtcStore'
import { isCloudMode } from '@/core/runtimeConfig'

/** False in a cloud account until one of its hubs was chosen: nobody is there to be asked. */
export function useHasHome() {
  const relay = useWebrtcStore()
  return computed(() => relay.hubId !== null || !isCloudMode())
}

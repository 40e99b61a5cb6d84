import { ref, shallowRef } from 'vue'
import { discoverHubs, type DiscoveredHub } from './discovery'

/** Searches for hubs in the local network: once at the beginning, and again with `scan`. */
export function useHubSearch() {
  const found = shallowRef<DiscoveredHub[]>([])
  const scanning = ref(false)

  async function scan() {
    scanning.value = true
    found.value = []
    found.value = await discoverHubs()
    scanning.value = false
  }

  void scan()
  return { found, scanning, scan }
}

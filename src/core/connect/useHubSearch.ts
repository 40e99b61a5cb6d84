import { ref, shallowRef } from 'vue'
import { discoverHubs, type DiscoveredHub } from './discovery'

/** Searches for hubs in the local network: once at the beginning, and again with `scan`. */
export function useHubSearch() {
  const foundHubs = shallowRef<DiscoveredHub[]>([])
  const scanning = ref(false)

  async function scan() {
    scanning.value = true
    foundHubs.value = []
    foundHubs.value = await discoverHubs()
    scanning.value = false
  }

  void scan()
  return { foundHubs, scanning, scan }
}

import { ref, shallowRef } from 'vue'
import { discoverHubs, type DiscoveredHub } from './discovery'

/** The hubs of the local network, looked for at once and whenever somebody asks again. */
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

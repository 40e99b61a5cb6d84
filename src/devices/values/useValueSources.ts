/*
 * Loads the devices, rooms and areas for a picker and keeps each list in its own ref. The lists
 * load in parallel and fail independently, but only missing devices set `failed`, which makes the
 * next hub connection load again.
 */
import { ref, shallowRef } from 'vue'
import { singleFlight } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { parseRecords } from '@/core/parseRecords'
import { apiJson } from '@/core/transport'
import type { TreeArea, TreeRoom } from './deviceTree'
import type { PickerDevice } from './valueSelection'

const runningRequests = new Map<string, Promise<unknown>>()

/**
 * A form can contain many pickers that load the same list at the same time. They share one request.
 */
async function readList<T extends object>(path: string): Promise<T[]> {
  // The entry goes once the request settles, whether it succeeded or failed, so a later call asks
  // again.
  const request =
    runningRequests.get(path) ?? apiJson(path).finally(() => runningRequests.delete(path))
  runningRequests.set(path, request)
  return parseRecords<T>(await request, null)
}

/** Loads the devices with their values, and the rooms and areas, for a picker. */
export function useValueSources(writableOnly: () => boolean) {
  const devices = shallowRef<PickerDevice[]>([])
  const rooms = shallowRef<TreeRoom[]>([])
  const areas = shallowRef<TreeArea[]>([])
  const loading = ref(false)
  const failed = ref(false)

  async function loadList<T extends object>(
    kind: string,
    path: string,
    store: (list: T[]) => void,
  ) {
    try {
      store(await readList<T>(path))
      return true
    } catch (error) {
      // Returning false instead of throwing lets the other lists finish and `loading` be reset.
      console.error(`Failed to load ${kind}:`, error)
      return false
    }
  }

  const load = singleFlight(async () => {
    loading.value = true
    failed.value = false
    const path = writableOnly() ? '/devices/for-scenes' : '/devices/for-scenes?includeReadOnly=true'
    const [hasDevices] = await Promise.all([
      loadList<PickerDevice & { id: string }>('devices', path, (list) => {
        // Records without a `deviceId` get their `id`, because row keys and selection rely on it.
        devices.value = list.map((device) => ({
          ...device,
          deviceId: device.deviceId || device.id,
          properties: parseRecords(device.properties ?? [], null),
        }))
      }),
      loadList<TreeRoom>('rooms', '/rooms', (list) => (rooms.value = list)),
      loadList<TreeArea>('areas', '/areas', (list) => (areas.value = list)),
    ])
    // Without rooms or areas the picker still works: `deviceTree` then puts the devices under "No
    // Room".
    failed.value = !hasDevices
    loading.value = false
  })

  onHubConnect(() => {
    if (failed.value) void load()
  })

  return { devices, rooms, areas, loading, failed, load }
}

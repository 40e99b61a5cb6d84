import { apiPath } from '@/core/apiPath'
import { limitConcurrency } from '@/core/async'
import type { RecordList } from '@/core/recordList'
import { onSessionEnd, sameSession } from '@/core/session'
import { apiJson, isHubUnavailable } from '@/core/transport'
import { normalizeDevice } from './normalizers'
import type { Device } from './types'
import type { ValueFeed } from './valueFeed'

const RETRY_MS = 10_000

/**
 * Some hubs send devices without their values. Without them a locked door would look open, so this
 * loads the values of each such device that is shown.
 */
export function useMissingValues(
  devices: RecordList<Device>,
  { isFollowed, withReportedValues }: Pick<ValueFeed, 'isFollowed' | 'withReportedValues'>,
) {
  /** Devices that the hub has sent without values since their values were last requested. */
  const withoutValues = new Set<string>()
  const loading = new Set<string>()
  const limitRequests = limitConcurrency(4)
  onSessionEnd(() => {
    withoutValues.clear()
    loading.clear()
  })

  function normalize(sent: object): Device {
    const device = normalizeDevice(sent)
    const { values, deviceValues } = sent as Record<string, unknown>
    if (!Array.isArray(values || deviceValues)) withoutValues.add(device.id)
    return device
  }

  /** Until the values are loaded again, a device that came without them keeps the known ones. */
  const withKnownValues = (device: Device): Device =>
    withoutValues.has(device.id) || loading.has(device.id)
      ? { ...device, deviceValues: device.deviceValues ?? devices.get(device.id)?.deviceValues }
      : device

  async function loadMissingValues(id: string): Promise<void> {
    if (!withoutValues.has(id) || loading.has(id)) return
    loading.add(id)
    const isLoaded = await limitRequests(() => loadValues(id)).catch((error: unknown) => {
      console.error(`[EntitiesStore] Failed to load the values of ${id}:`, error)
      withoutValues.add(id)
      if (isHubUnavailable(error)) setTimeout(loadMissingValues, RETRY_MS, id)
    })
    loading.delete(id)
    // If the list of devices was loaded again meanwhile, this response may be outdated.
    if (isLoaded) await loadMissingValues(id)
  }

  /** Returns false if the device was hidden while its request was waiting for others. */
  async function loadValues(id: string): Promise<boolean> {
    if (!isFollowed(id)) return false
    withoutValues.delete(id)
    const isSameSession = sameSession()
    const request = apiJson<object | null>(apiPath`/devices/${id}`)
    // `withReportedValues` needs the id, which some hubs leave out of this response.
    const { deviceValues } = await withReportedValues(
      request.then((sent) => normalizeDevice({ ...sent, id })),
      (device) => [device],
    )
    if (deviceValues && isSameSession()) devices.update(id, { deviceValues })
    return true
  }

  return {
    normalize,
    withKnownValues,
    loadMissingValues,
    loadAllShown: () => [...withoutValues].filter(isFollowed).forEach(loadMissingValues),
  }
}

import { defineStore } from 'pinia'
import { shallowReactive } from 'vue'
import { apiPath } from '@/core/apiPath'
import { limitConcurrency } from '@/core/async'
import { parseRecords } from '@/core/parseRecords'
import { onSessionEnd } from '@/core/session'
import { apiJson } from '@/core/transport'

/** An automation of the hub that is bound to a device, such as a switch-off timer. */
export interface DeviceAutomationBinding {
  automationId: string
  automationName: string
  automationType: string
  category: string | null
  enabled: boolean
  bindingRole: string
  valueKey: string
  valueName: string
}

/**
 * The largest number of requests for automations that run at the same time. A page can show
 * hundreds of devices, and each device needs a request of its own.
 */
const PARALLEL_LOADS = 4

export const useDeviceAutomationsStore = defineStore('deviceAutomations', () => {
  const bindings = shallowReactive(new Map<string, DeviceAutomationBinding[]>())
  const loads = new Map<string, { done: Promise<void> }>()
  const runLimited = limitConcurrency(PARALLEL_LOADS)

  /**
   * Loads a device's bindings unless they are already loaded. If the request fails, the device is
   * shown without automations.
   */
  function fetchDeviceAutomations(deviceId: string): Promise<void> {
    if (bindings.has(deviceId)) return Promise.resolve()
    const runningLoad = loads.get(deviceId)
    if (runningLoad) return runningLoad.done
    const load = { done: Promise.resolve() }
    loads.set(deviceId, load)
    const isCurrent = () => loads.get(deviceId) === load
    load.done = runLimited(async () => {
      if (!isCurrent()) return
      const list = await readBindings(deviceId)
      if (!isCurrent()) return
      loads.delete(deviceId)
      bindings.set(deviceId, list)
    })
    return load.done
  }

  const getDeviceAutomations = (deviceId: string) => bindings.get(deviceId) ?? []

  /** Forgets a device's bindings, so that the next fetch loads them again. */
  function invalidate(deviceId: string) {
    loads.delete(deviceId)
    bindings.delete(deviceId)
  }

  function clear() {
    loads.clear()
    bindings.clear()
  }
  onSessionEnd(clear)

  return { fetchDeviceAutomations, getDeviceAutomations, invalidate, clear }
})

async function readBindings(deviceId: string): Promise<DeviceAutomationBinding[]> {
  try {
    const answer = await apiJson(apiPath`/device-automations/devices/${deviceId}/bindings`)
    if (Array.isArray(answer)) return parseRecords(answer, null).map(normalizeBinding)
    console.error('[deviceAutomations] Expected array, got:', answer)
  } catch (error) {
    console.error(`[deviceAutomations] Failed to fetch automations for device ${deviceId}:`, error)
  }
  return []
}

function normalizeBinding(record: object): DeviceAutomationBinding {
  const sent = record as Record<string, unknown>
  return {
    automationId: (sent.automation_id ?? sent.automationId) as string,
    automationName: (sent.automation_name ?? sent.automationName) as string,
    automationType: (sent.automation_type ?? sent.automationType) as string,
    category: (sent.category ?? null) as string | null,
    enabled: (sent.enabled ?? true) as boolean,
    bindingRole: (sent.binding_role ?? sent.bindingRole) as string,
    valueKey: (sent.value_key ?? sent.valueKey ?? '') as string,
    valueName: (sent.value_name ?? sent.valueName ?? '') as string,
  }
}

/*
 * Describes a bridge's devices, types and mappings, and wraps the requests for them. Answers are
 * completed on the way in, so code that uses them can rely on lists being there even if the hub
 * left them out. Reading one entry is the exception: it keeps missing mappings apart from empty
 * ones, because a save merges the result with what the form already knows.
 */
import { apiPath } from '@/core/apiPath'
import { parseRecords, isRecord, recordsOrEmpty, fillDefaults } from '@/core/parseRecords'
import { apiDelete, apiJson, apiSend } from '@/core/transport'

export interface HubValue {
  id: string
  valueKey: string
  name: string
}

/** Links one value of a device to a Matter attribute. */
export interface ValueMapping {
  /** Empty until the user has chosen a value. */
  valueId: string
  /**
   * Matches the `valueKey` of a device's value, which is how default mappings find the value to
   * link to.
   */
  valueKey: string
  matterClusterId: number
  matterAttributeId: number
  direction: 'bidirectional' | 'to_matter' | 'from_matter'
  transformerConfig: unknown
}

interface HubDevice {
  deviceName: string
  deviceType?: string
  deviceControl?: string
  deviceValues?: HubValue[]
}

/** A device on the bridge, as other controllers see it. */
export interface BridgeDevice {
  id: string
  deviceId: string
  device?: HubDevice
  matterDeviceType: string
  endpointIndex: number
  enabled: boolean
  valueMappings: ValueMapping[]
}

export interface BridgeDeviceType {
  type: string
  label: string
  category: string
  /**
   * Defaults belong to a type and not to a device, so they have no value id yet. It is filled in
   * when a device is known.
   */
  defaultMappings: (Omit<ValueMapping, 'valueId' | 'transformerConfig'> & {
    transformerConfig?: unknown
  })[]
}

/**
 * A hub device that can be added to the bridge. Here `id` is the device's own id, which a
 * `BridgeDevice` holds as `deviceId`.
 */
export interface EligibleDevice extends HubDevice {
  id: string
  integration?: { integrationName?: string } | null
  room?: { roomName?: string } | null
  deviceValues: HubValue[]
}

export interface BridgeSyncResult {
  created: number
  updated: number
  skipped: number
  errors: string[]
}

/**
 * Passed as the defaults for listed entries. `id` isn't among them, because it identifies the
 * record.
 */
const blankEntry: Partial<BridgeDevice> = {
  deviceId: '',
  matterDeviceType: '',
  endpointIndex: 0,
  enabled: false,
  valueMappings: [],
}
const blankResult: BridgeSyncResult = { created: 0, updated: 0, skipped: 0, errors: [] }

const withValues = <T extends HubDevice>(device: T) => ({
  ...device,
  deviceValues: recordsOrEmpty<HubValue>(device.deviceValues),
})
/**
 * `device` may be missing and then stays undefined. If it is there, its values become a list.
 */
const completeEntry = (entry: BridgeDevice): BridgeDevice => ({
  ...entry,
  device: entry.device && withValues(entry.device),
  valueMappings: recordsOrEmpty(entry.valueMappings),
})

/** Returns functions for the requests about one bridge's devices. */
export function bridgeRequests(integrationId: string) {
  const base = apiPath`/integrations/${integrationId}/matter-bridge`
  // The entry id goes through `apiPath` separately, because `base` is already a finished path.
  const pathOf = (entryId: string) => base + apiPath`/devices/${entryId}`

  const readDevices = async () =>
    parseRecords<BridgeDevice>(await apiJson(`${base}/devices`), 'id', blankEntry).map(
      completeEntry,
    )

  return {
    readDevices,
    readTypes: async () =>
      parseRecords<BridgeDeviceType>(await apiJson(`${base}/device-types`), 'type', {
        label: '',
        category: '',
      }).map((type): BridgeDeviceType => ({
        ...type,
        defaultMappings: recordsOrEmpty(type.defaultMappings),
      })),
    readEligible: async () =>
      parseRecords<EligibleDevice>(await apiJson(`${base}/eligible-devices`), 'id', {
        deviceName: '',
      }).map(withValues),
    /** Returns an entry without its mappings if the hub sends them only in the list. */
    async readEntry(entryId: string): Promise<Partial<BridgeDevice> | null> {
      const answer = await apiJson<BridgeDevice | null>(pathOf(entryId))
      if (!answer) return null
      // `completeEntry` puts a list in place of missing mappings, so the check below looks at the
      // raw answer. With an empty list instead, a caller that spreads this result over a known
      // entry would lose the entry's mappings.
      const { valueMappings, ...entry } = completeEntry(answer)
      return answer.valueMappings ? { ...entry, valueMappings } : entry
    },

    async sync(): Promise<BridgeSyncResult> {
      // Has no body. The result's counts and errors are filled with defaults if the answer lacks
      // them or isn't a record.
      const answer = await apiSend('POST', `${base}/sync`, null, { slow: true })
      return fillDefaults(
        (isRecord(answer) ? answer : {}) as unknown as BridgeSyncResult,
        blankResult,
      )
    },

    add: (entry: Pick<BridgeDevice, 'deviceId' | 'matterDeviceType' | 'valueMappings'>) =>
      apiSend('POST', `${base}/devices`, entry),
    // Takes any part of an entry, so a caller can send `{ enabled: false }` alone. `entryId` is
    // the id of the bridge's entry, not of the hub device.
    change: (entryId: string, changes: Partial<BridgeDevice>) =>
      apiSend('PUT', pathOf(entryId), changes),
    remove: (entryId: string) => apiDelete(pathOf(entryId)),
  }
}

export type BridgeRequests = ReturnType<typeof bridgeRequests>

/** Turns "OnOffLight" into "On Off Light". */
export const splitWords = (type: string) => type.replace(/[A-Z]/g, ' $&').trim()

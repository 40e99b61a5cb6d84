/*
 * Holds the state of one dialog that either adds a device to the bridge or edits one. `add` or
 * `edit` must run first: they fill the form and decide what `save` does. Both draw on the same
 * request guard, so an answer that belongs to an earlier dialog is ignored. The device list feeds
 * `device`, whose values are used to link the mappings.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { latestWins } from '@/core/async'
import { onHubConnect } from '@/core/hubEvents'
import { beginEdit } from '@/core/useRecordForm'
import { noticeDialog } from '@/ui/confirmDialog'
import type {
  BridgeDevice,
  BridgeDeviceType,
  BridgeRequests,
  EligibleDevice,
  ValueMapping,
} from './bridgeDevices'
import { pickMappingFields, defaultMappings, newMapping } from './mappings'

/**
 * The form to add a device to the bridge, or to edit one. Choosing another device or type replaces
 * the mappings by the defaults of the type.
 */
export function useBridgeDeviceForm(
  requests: BridgeRequests,
  types: () => readonly BridgeDeviceType[],
) {
  // Undefined while a device is being added. This is what tells the two modes apart.
  const editedEntry = shallowRef<BridgeDevice>()
  const eligibleDevices = shallowRef<EligibleDevice[]>([])
  const loading = ref(false)
  const hasLoadFailed = ref(false)
  const form = reactive({
    deviceId: '',
    matterDeviceType: '',
    enabled: true,
    valueMappings: [] as ValueMapping[],
  })
  // Set by `edit` alone, together with `editedEntry`, so `save` uses it only if there is an edited
  // entry.
  let editSession: ReturnType<typeof beginEdit<ReturnType<typeof editableFields>>>
  const latest = latestWins()

  // While editing, the list holds just the edited device, so this lookup works in both modes.
  const device = computed(() => eligibleDevices.value.find(({ id }) => id === form.deviceId))
  const isComplete = computed(() =>
    Boolean((editedEntry.value || form.deviceId) && form.matterDeviceType),
  )

  function add() {
    editedEntry.value = undefined
    Object.assign(form, { deviceId: '', matterDeviceType: '', enabled: true, valueMappings: [] })
    return readEligible()
  }

  async function readEligible() {
    const isLatest = latest()
    loading.value = true
    hasLoadFailed.value = false
    try {
      const foundDevices = await requests.readEligible()
      if (isLatest()) eligibleDevices.value = foundDevices
    } catch (error) {
      console.error('Failed to load eligible devices:', error)
      if (isLatest()) hasLoadFailed.value = true
    } finally {
      // An outdated request must not end the loading state of a newer one.
      if (isLatest()) loading.value = false
    }
  }

  async function edit(entry: BridgeDevice) {
    // Makes an eligible devices request that is still running outdated. As that request then no
    // longer resets `loading`, it is reset below.
    const isLatest = latest()
    const { deviceId, matterDeviceType, enabled, valueMappings } = entry
    editedEntry.value = entry
    // Remembers the fields as they were on opening, in the same shape that `save` builds, so that
    // the two can be compared.
    editSession = beginEdit(editableFields(entry))
    loading.value = false
    hasLoadFailed.value = false
    Object.assign(form, {
      deviceId,
      matterDeviceType,
      enabled,
      valueMappings: valueMappings.map(pickMappingFields),
    })
    // `deviceId` replaces any id in the answer, because `device` looks for the form's device id.
    const setDeviceValues = ({ device: hubDevice }: Partial<BridgeDevice>) => {
      if (hubDevice)
        eligibleDevices.value = [
          { ...hubDevice, id: deviceId, deviceValues: hubDevice.deviceValues ?? [] },
        ]
    }
    setDeviceValues(entry)
    // The list may have brought the values already. Otherwise they are read here, and a failure
    // just leaves the device without values.
    if (entry.device?.deviceValues?.length) return
    const answer = await requests.readEntry(entry.id).catch(() => null)
    if (isLatest() && answer?.device?.deviceValues?.length) setDeviceValues(answer)
  }

  // Retries only after a failed load. `edit` resets the flag, so a reconnect doesn't replace the
  // edited device by the eligible ones.
  onHubConnect(() => {
    if (hasLoadFailed.value) void readEligible()
  })

  // Discards the user's own changes to the mappings. Without a device, the defaults get empty
  // value ids.
  function resetMappings() {
    form.valueMappings = defaultMappings(types(), form.matterDeviceType, device.value?.deviceValues)
  }

  return {
    form,
    editedEntry,
    eligibleDevices,
    loading,
    hasLoadFailed,
    device,
    isComplete,
    add,
    edit,

    chooseDevice(id: string) {
      form.deviceId = id
      if (form.matterDeviceType) resetMappings()
    },
    chooseType(type: string) {
      form.matterDeviceType = type
      // With neither a device nor an edited entry there is nothing to link to, so the mappings
      // wait until `chooseDevice` runs.
      if (device.value || editedEntry.value) resetMappings()
    },
    // Changes the key and the value id only; the cluster and attribute stay. An unknown key gives
    // an empty value id, and such a mapping isn't saved.
    chooseValue(mapping: ValueMapping, key: string) {
      const value = device.value?.deviceValues.find(({ valueKey }) => valueKey === key)
      Object.assign(mapping, { valueKey: key, valueId: value?.id ?? '' })
    },
    addMapping: () => void form.valueMappings.push(newMapping()),
    removeMapping: (index: number) => void form.valueMappings.splice(index, 1),

    async save() {
      const { deviceId, enabled } = form
      const fields = editableFields(form)
      if (editedEntry.value) {
        const storedEntry = editedEntry.value
        // Reads the entry again at the time of saving, so that changes by others are merged in.
        // What the hub leaves out, such as the mappings, comes from the entry the form was opened
        // with.
        const read = async () =>
          editableFields({ ...storedEntry, ...(await requests.readEntry(storedEntry.id)) })
        await editSession.save(fields, read, (merged) => requests.change(storedEntry.id, merged))
        return
      }
      const { matterDeviceType, valueMappings } = fields
      await requests.add({ deviceId, matterDeviceType, valueMappings })
      // The hub enables every device that is added, so disabling it takes another request.
      if (!enabled) await switchOff(deviceId)
    },
  }

  // Looks the entry up in the list, because the request needs the entry's id and only the device
  // id is known here. Errors end in a notice and don't reject `save`, since the device has been
  // added by then.
  async function switchOff(addedId: string) {
    try {
      const added = (await requests.readDevices()).find(({ deviceId }) => deviceId === addedId)
      if (added) await requests.change(added.id, { enabled: false })
    } catch (error) {
      const reason = (error as Error).message
      void noticeDialog('The device was added, but it could not be disabled', reason)
    }
  }
}

/** Returns the fields of a bridged device that users can change, as the hub expects them. */
const editableFields = (
  entry: Pick<BridgeDevice, 'matterDeviceType' | 'enabled' | 'valueMappings'>,
) => ({
  matterDeviceType: entry.matterDeviceType,
  enabled: entry.enabled,
  valueMappings: entry.valueMappings.filter(({ valueId }) => valueId).map(pickMappingFields),
})

/**
 * Lets components name the form's type without repeating its members.
 */
export type BridgeDeviceForm = ReturnType<typeof useBridgeDeviceForm>

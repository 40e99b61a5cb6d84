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
  const edited = shallowRef<BridgeDevice>()
  const eligible = shallowRef<EligibleDevice[]>([])
  const loading = ref(false)
  const failed = ref(false)
  const form = reactive({
    deviceId: '',
    matterDeviceType: '',
    enabled: true,
    valueMappings: [] as ValueMapping[],
  })
  let change: ReturnType<typeof beginEdit<ReturnType<typeof editableFields>>>
  const latest = latestWins()

  const device = computed(() => eligible.value.find(({ id }) => id === form.deviceId))
  const ready = computed(() => Boolean((edited.value || form.deviceId) && form.matterDeviceType))

  function add() {
    edited.value = undefined
    Object.assign(form, { deviceId: '', matterDeviceType: '', enabled: true, valueMappings: [] })
    return readEligible()
  }

  async function readEligible() {
    const isLatest = latest()
    loading.value = true
    failed.value = false
    try {
      const found = await requests.readEligible()
      if (isLatest()) eligible.value = found
    } catch (error) {
      console.error('Failed to load eligible devices:', error)
      if (isLatest()) failed.value = true
    } finally {
      if (isLatest()) loading.value = false
    }
  }

  async function edit(entry: BridgeDevice) {
    const isLatest = latest()
    const { deviceId, matterDeviceType, enabled, valueMappings } = entry
    edited.value = entry
    change = beginEdit(editableFields(entry))
    loading.value = false
    failed.value = false
    Object.assign(form, {
      deviceId,
      matterDeviceType,
      enabled,
      valueMappings: valueMappings.map(pickMappingFields),
    })
    const setDeviceValues = ({ device: about }: BridgeDevice) => {
      if (about)
        eligible.value = [{ ...about, id: deviceId, deviceValues: about.deviceValues ?? [] }]
    }
    setDeviceValues(entry)
    if (entry.device?.deviceValues?.length) return
    const answer = await requests.readEntry(entry.id).catch(() => null)
    if (isLatest() && answer?.device?.deviceValues?.length) setDeviceValues(answer)
  }

  onHubConnect(() => {
    if (failed.value) void readEligible()
  })

  function useDefaults() {
    form.valueMappings = defaultMappings(types(), form.matterDeviceType, device.value?.deviceValues)
  }

  return {
    form,
    edited,
    eligible,
    loading,
    failed,
    device,
    ready,
    add,
    edit,

    chooseDevice(id: string) {
      form.deviceId = id
      if (form.matterDeviceType) useDefaults()
    },
    chooseType(type: string) {
      form.matterDeviceType = type
      if (device.value || edited.value) useDefaults()
    },
    chooseValue(mapping: ValueMapping, key: string) {
      const value = device.value?.deviceValues.find(({ valueKey }) => valueKey === key)
      Object.assign(mapping, { valueKey: key, valueId: value?.id ?? '' })
    },
    addMapping: () => void form.valueMappings.push(newMapping()),
    removeMapping: (index: number) => void form.valueMappings.splice(index, 1),

    async save() {
      const { deviceId, enabled } = form
      const mine = editableFields(form)
      if (edited.value) {
        const before = edited.value
        const read = async () =>
          editableFields({ ...before, ...(await requests.readEntry(before.id)) })
        await change.save(mine, read, (merged) => requests.change(before.id, merged))
        return
      }
      const { matterDeviceType, valueMappings } = mine
      await requests.add({ deviceId, matterDeviceType, valueMappings })
      // The hub enables every device that it adds.
      if (!enabled) await switchOff(deviceId)
    },
  }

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

export type BridgeDeviceForm = ReturnType<typeof useBridgeDeviceForm>

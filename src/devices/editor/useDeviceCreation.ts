import { ref } from 'vue'
import { latestWins } from '@/core/async'
import { createOnce } from '@/core/createOnce'
import { hubErrorText } from '@/core/transport'
import { noticeDialog } from '@/ui/confirmDialog'
import type { Device } from '../model/types'
import { useEntitiesStore } from '../model/useEntitiesStore'
import type { DeviceForm } from './deviceForm'
import { createDevice } from './deviceRequests'

interface Editor {
  validate(): { errors: string[] }
  getData(): DeviceForm
}

/**
 * Creates the device only once, even if the response to the first try gets lost. There is no
 * `update` function, because a device's links can't be updated together with its other fields. So
 * if the user edits the form before trying again, another device is created.
 */
function newDeviceCreator() {
  const entities = useEntitiesStore()
  return createOnce<DeviceForm, Device, object>({
    existing: () => entities.devices,
    async read() {
      await entities.refresh()
      return entities.devices
    },
    isSame: ({ deviceName, integrationId }, form) =>
      deviceName === form.deviceName && integrationId === form.integrationId,
    create: createDevice,
  })
}

/** Creates a device when the user clicks the "Create Device" button of a dialog. */
export function useDeviceCreation() {
  const saving = ref(false)
  const latest = latestWins()
  let add = newDeviceCreator()

  /**
   * Validates the form and creates the device. Returns the sent data and the hub's record. After a
   * failure, it shows the reason in a dialog and returns undefined. `isSameDialog` is false if the
   * dialog was opened anew during the request: the caller must not close the new one.
   */
  async function create({ validate, getData }: Editor) {
    if (saving.value) return undefined
    const { errors } = validate()
    if (errors.length > 0) {
      void noticeDialog('Please fix the following errors:', errors.join('\n'))
      return undefined
    }
    saving.value = true
    const isLatest = latest()
    try {
      const data = getData()
      const device = await add(data)
      return { data, device, isSameDialog: isLatest() }
    } catch (error) {
      void noticeDialog(
        'The device was not created',
        hubErrorText(error) ?? 'Failed to save device',
      )
      return undefined
    } finally {
      if (isLatest()) saving.value = false
    }
  }

  /**
   * Call this when the dialog opens again. A request that is still running then no longer affects
   * the form.
   */
  function reset() {
    latest.drop()
    add = newDeviceCreator()
    saving.value = false
  }

  return { saving, create, reset }
}

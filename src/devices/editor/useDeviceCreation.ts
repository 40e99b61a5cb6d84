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
 * Returns a function that creates a device only once, even if the response gets lost and the user
 * tries again. But if the user edits the form before trying again, a second device is created. To
 * avoid this, `createOnce` would need an `update` function, but a device's links can't be updated
 * together with its other fields.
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
   * Validates the form and creates the device. Returns the sent data and the hub's record, or
   * undefined after a failure, whose reason is shown in a dialog.
   *
   * If the user has closed and reopened the form's dialog during the request, `isSameDialog` is
   * false. The caller must not close the dialog then.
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
   * Call this when the dialog opens again. Otherwise a request that is still running from the last
   * time would keep the "Create Device" button busy, and then close the new dialog.
   */
  function reset() {
    latest.drop()
    add = newDeviceCreator()
    saving.value = false
  }

  return { saving, create, reset }
}

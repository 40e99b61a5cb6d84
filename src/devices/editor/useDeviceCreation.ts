import { ref } from 'vue'
import { latestWins } from '@/core/async'
import { createOnce } from '@/core/createOnce'
import { hubReason } from '@/core/transport'
import { noticeDialog } from '@/ui/confirmDialog'
import type { Device } from '../model/types'
import { useEntitiesStore } from '../model/useEntitiesStore'
import type { DeviceForm } from './deviceForm'
import { createDevice } from './deviceRequests'

interface Editor {
  validate(): { errors: string[] }
  getData(): DeviceForm
}

/** One that is there can't be changed: its links aren't given anew with the rest. */
function deviceAddition() {
  const entities = useEntitiesStore()
  return createOnce<DeviceForm, Device, object>({
    before: () => entities.devices,
    async read() {
      await entities.refresh()
      return entities.devices
    },
    isSame: ({ deviceName, integrationId }, form) =>
      deviceName === form.deviceName && integrationId === form.integrationId,
    create: createDevice,
  })
}

/** For dialogs in which a new device is filled in: what their "Create Device" does. */
export function useDeviceCreation() {
  const saving = ref(false)
  const latest = latestWins()
  let add = deviceAddition()

  /**
   * Answers what was sent and what the hub made of it, or nothing; people have then been told why.
   * `isWaitedFor` is false when the dialog has been closed meanwhile.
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
      return { data, device, isWaitedFor: isLatest() }
    } catch (error) {
      void noticeDialog('The device was not created', hubReason(error) ?? 'Failed to save device')
      return undefined
    } finally {
      if (isLatest()) saving.value = false
    }
  }

  /** What is still on its way belongs to an earlier opening of the dialog. */
  function beginAnew() {
    latest.drop()
    add = deviceAddition()
    saving.value = false
  }

  return { saving, create, beginAnew }
}

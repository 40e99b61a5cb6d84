import { ref } from 'vue'
import { latestWins } from '@/core/async'
import { createOnce } from '@/core/createOnce'
import { saysSame } from '@/core/ownChanges'
import { hubReason } from '@/core/transport'
import { noticeDialog } from '@/ui/confirmDialog'
import { useEntitiesStore } from '../model/useEntitiesStore'
import type { DeviceForm } from './deviceForm'
import { createDevice } from './deviceRequests'

interface Editor {
  validate(): { errors: string[] }
  getData(): DeviceForm
}

/** Devices may share a name: only one that has come since the first try is the same. */
function deviceAddition() {
  const entities = useEntitiesStore()
  let before: Set<string> | undefined
  return createOnce<DeviceForm, object>({
    create(form) {
      before ??= new Set(entities.devices.map(({ id }) => id))
      return createDevice(form)
    },
    async find(tried, form) {
      // Its links can't be given anew with the rest.
      if (!tried.some((other) => saysSame(other, form))) return undefined
      await entities.refresh()
      return entities.devices.find(
        ({ id, deviceName, integrationId }) =>
          !before!.has(id) &&
          deviceName === form.deviceName &&
          integrationId === form.integrationId,
      )
    },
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

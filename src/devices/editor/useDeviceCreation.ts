import { ref } from 'vue'
import { latestWins } from '@/core/async'
import { noticeDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import type { DeviceForm } from './deviceForm'
import { createDevice } from './deviceRequests'

interface Editor {
  validate(): { errors: string[] }
  getData(): DeviceForm
}

/** For dialogs in which a new device is filled in: what their "Create Device" does. */
export function useDeviceCreation() {
  const saving = ref(false)
  const latest = latestWins()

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
      const device = await createDevice(data)
      return { data, device, isWaitedFor: isLatest() }
    } catch (error) {
      void noticeDialog('The device was not created', reasonOf(error))
      return undefined
    } finally {
      if (isLatest()) saving.value = false
    }
  }

  /** What is still on its way belongs to an earlier opening of the dialog. */
  function beginAnew() {
    latest.drop()
    saving.value = false
  }

  return { saving, create, beginAnew }
}

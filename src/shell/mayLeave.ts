import { withTimeout } from '@/core/async'
import { confirmDialog, discardDialog } from '@/ui/confirmDialog'

interface SaveState {
  /** True if the page shows changes that the hub hasn't confirmed yet. */
  isChanged(): boolean
  /** Resolves when the running save has ended, whether it succeeded or not. */
  settled(): Promise<unknown>
}

/** How long to wait for a running save before the user is asked. */
const SAVE_WAIT_MS = 300

/**
 * For the route guard of a page that can have unsaved changes. Resolves to true if the user may
 * leave: because everything is saved, or because they agreed to lose the changes.
 */
export async function mayLeave({ isChanged, settled }: SaveState): Promise<boolean> {
  const saveEnd = settled()
  const isSettled = await withTimeout(
    SAVE_WAIT_MS,
    saveEnd.then(() => true),
  )
  if (!isChanged()) return true
  if (!isSettled) {
    const isConfirmed = await confirmDialog({
      title: 'Leave before your changes are saved?',
      message: "The hub hasn't confirmed your changes yet.",
      confirmLabel: 'Leave',
      danger: true,
      cancelWhen: saveEnd,
    })
    return isConfirmed || !isChanged()
  }
  return discardDialog()
}

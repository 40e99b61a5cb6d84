import { within } from '@/core/async'
import { confirmDialog, discardDialog } from '@/ui/confirmDialog'

interface Arranged {
  /** Something is shown that the hub hasn't confirmed. */
  isChanged(): boolean
  /** Resolves once the save that runs has ended, however that went. */
  settled(): Promise<unknown>
}

/** A save that takes longer isn't waited for: whoever wants to go is asked. */
const SHORT_MS = 300

/** For the guards of a page on which things are arranged before they are saved. */
export async function mayLeave({ isChanged, settled }: Arranged): Promise<boolean> {
  const saved = settled()
  const isSettled = await within(
    SHORT_MS,
    saved.then(() => true),
  )
  if (!isChanged()) return true
  if (!isSettled) {
    const goes = await confirmDialog({
      title: 'Leave before your changes are saved?',
      message: "The hub hasn't confirmed your changes yet.",
      confirmLabel: 'Leave',
      danger: true,
      moot: saved,
    })
    return goes || !isChanged()
  }
  return discardDialog()
}

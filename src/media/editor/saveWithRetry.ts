import { sameSession } from '@/core/session'
import { confirmDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'

/**
 * Uploads an edited picture. If that fails, a dialog offers to try again, on whatever page the user
 * is by then, so that the work isn't lost. Throws only if the user chooses Discard or the session
 * has changed.
 */
export async function saveWithRetry<T>(save: () => Promise<T>): Promise<T> {
  const isSameSession = sameSession()
  for (;;) {
    try {
      return await save()
    } catch (error) {
      const wantsRetry = isSameSession() && (await confirmDialog(retryDialog(error)))
      if (!wantsRetry || !isSameSession()) throw error
    }
  }
}

const retryDialog = (error: unknown) => ({
  title: 'The edited picture has not been saved yet',
  message: reasonOf(error),
  confirmLabel: 'Try again',
  cancelLabel: 'Discard',
  persistent: true,
})

import { sameSession } from '@/core/session'
import { confirmDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'

/**
 * Sends a picture that somebody has edited. A failure doesn't cost him his work: he can try again, on
 * whatever page he is by then. Raised is only what he gives up.
 */
export async function saveEdited<T>(save: () => Promise<T>): Promise<T> {
  const isSame = sameSession()
  for (;;) {
    try {
      return await save()
    } catch (error) {
      const wantsAgain = isSame() && (await confirmDialog(questionAbout(error)))
      if (!wantsAgain || !isSame()) throw error
    }
  }
}

const questionAbout = (error: unknown) => ({
  title: 'The edited picture has not been saved yet',
  message: reasonOf(error),
  confirmLabel: 'Try again',
  cancelLabel: 'Discard',
  persistent: true,
})

import { sameSession } from '@/core/session'
import { confirmDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import { useToast } from './useToast'

/** For requests that a click sends. If one fails, a toast shows the error. */
export function useToastOnError() {
  const toast = useToast()

  /** Awaits a request and resolves to true if it succeeded. */
  async function toastOnError(request: Promise<unknown>): Promise<boolean> {
    const isSame = sameSession()
    try {
      await request
      return true
    } catch (error) {
      if (isSame()) toast.error(reasonOf(error))
      return false
    }
  }

  async function confirmAndRemove(
    question: string,
    confirmLabel: string,
    remove: () => Promise<unknown>,
  ): Promise<boolean> {
    const isSure = await confirmDialog({ title: question, confirmLabel, danger: true })
    return isSure && toastOnError(remove())
  }

  return { toastOnError, confirmAndRemove }
}

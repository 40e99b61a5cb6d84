import { sameSession } from '@/core/session'
import { confirmDialog } from '@/ui/confirmDialog'
import { reasonOf } from '@/ui/useActions'
import { useToast } from './useToast'

/** Requests that a press on a card sends: a refusal is told, the card stays as it was. */
export function useTold() {
  const toast = useToast()

  /** Answers whether the hub did it. */
  async function told(request: Promise<unknown>): Promise<boolean> {
    const isSame = sameSession()
    try {
      await request
      return true
    } catch (error) {
      if (isSame()) toast.error(reasonOf(error))
      return false
    }
  }

  async function removeAfter(
    question: string,
    confirmLabel: string,
    remove: () => Promise<unknown>,
  ): Promise<boolean> {
    const isSure = await confirmDialog({ title: question, confirmLabel, danger: true })
    return isSure && told(remove())
  }

  return { told, removeAfter }
}

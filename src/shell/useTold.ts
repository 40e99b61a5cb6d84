import { confirmDialog } from '@/ui/confirmDialog'
import { useToast } from '@/shell/useToast'

/** Requests that a press on a card sends: a refusal is told, the card stays as it was. */
export function useTold() {
  const toast = useToast()

  async function told(request: Promise<unknown>) {
    try {
      await request
    } catch (error) {
      toast.error((error as Error).message)
    }
  }

  async function removeAfter(question: string, confirmLabel: string, remove: () => Promise<void>) {
    if (await confirmDialog({ title: question, confirmLabel, danger: true })) await told(remove())
  }

  return { told, removeAfter }
}

import { ref } from 'vue'
import { noticeDialog } from '@/ui/confirmDialog'

interface Failure {
  log: string
  /** For people, when the hub gives no reason. */
  text: string
}

/** What a card or dialog asks of the hub, one request at a time. Nobody can miss that one failed. */
export function useAsked() {
  const busy = ref(false)

  /** Answers whether the hub did it. */
  async function ask(request: () => Promise<unknown>, failure: Failure): Promise<boolean> {
    if (busy.value) return false
    busy.value = true
    try {
      await request()
      return true
    } catch (error) {
      console.error(`${failure.log}:`, error)
      void noticeDialog((error as Error).message || failure.text)
      return false
    } finally {
      busy.value = false
    }
  }

  return { busy, ask }
}

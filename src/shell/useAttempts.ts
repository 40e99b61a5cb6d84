import { ref } from 'vue'
import { useToast } from '@/shell/useToast'

interface Told {
  done: string
  /** For the log, and for people when the hub gives no reason. */
  failed: string
  /** In the language of the people, where there is a text for it. */
  reason?: string
}

/**
 * What one card or dialog asks of the hub, a request at a time; a toast tells how it went. Answers
 * whether the hub did it.
 */
export function useAttempts() {
  const toast = useToast()
  const busy = ref(false)

  async function attempt(request: () => Promise<unknown>, told: Told): Promise<boolean> {
    if (busy.value) return false
    busy.value = true
    try {
      await request()
      toast.success(told.done)
      return true
    } catch (error) {
      console.error(`${told.failed}:`, error)
      toast.error((error as Error).message || (told.reason ?? told.failed))
      return false
    } finally {
      busy.value = false
    }
  }

  return { busy, attempt }
}

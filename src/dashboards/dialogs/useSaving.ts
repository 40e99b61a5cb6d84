import { ref, type Ref } from 'vue'
import { useStatusLine } from '@/ui/useStatusLine'

/** A dialog's requests: one at a time. Success closes it; a failure is told, and the input stays. */
export function useSaving(open: Ref<boolean>) {
  const status = useStatusLine()
  const busy = ref(false)

  async function run(what: string, request: () => Promise<unknown>) {
    if (busy.value) return
    busy.value = true
    try {
      await request()
      open.value = false
    } catch (error) {
      status.show(`Could not ${what}: ${(error as Error).message}`, 'bad')
    } finally {
      busy.value = false
    }
  }

  return { status, busy, run }
}

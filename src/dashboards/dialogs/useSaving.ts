import { ref, watch, type Ref } from 'vue'
import { useToast } from '@/shell/useToast'
import { useStatusLine } from '@/ui/useStatusLine'

/**
 * A dialog's requests: one at a time. Success closes it; a failure is told, and the input stays. An
 * answer that comes after its dialog was closed leaves the next one alone.
 */
export function useSaving(open: Ref<boolean>) {
  const status = useStatusLine()
  const busy = ref(false)
  let opening = 0
  watch(
    open,
    () => {
      opening++
      status.clear()
    },
    { flush: 'sync' },
  )

  async function run(what: string, request: () => Promise<unknown>) {
    if (busy.value) return
    const mine = opening
    busy.value = true
    try {
      await request()
      if (mine === opening) open.value = false
    } catch (error) {
      const failure = `Could not ${what}: ${(error as Error).message}`
      if (mine === opening) status.show(failure, 'bad', Infinity)
      else useToast().error(failure)
    } finally {
      busy.value = false
    }
  }

  return { status, busy, run }
}

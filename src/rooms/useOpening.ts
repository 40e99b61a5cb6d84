import { reactive, shallowRef, watch } from 'vue'
import { useToast } from '@/shell/useToast'
import { reasonOf } from '@/ui/useActions'

interface Opening<F extends object> {
  form: F
  busy: boolean
  /** Why the hub refused; what was typed stays. */
  status: { text: string; tone: 'bad' }
}

/**
 * What a dialog holds from the moment it opens until it closes: each opening begins anew, and an
 * answer that comes after its dialog was closed leaves the next one alone; a refusal is told then, too.
 */
export function useOpening<F extends object>(
  /** The dialog is open as long as this says something; another answer is another opening. */
  subject: () => unknown,
  begin: () => F,
  saved: (isStillOpen: boolean) => void,
) {
  const opening = shallowRef<Opening<F> | null>(null)
  watch(
    subject,
    (isOpen) => {
      opening.value = isOpen
        ? (reactive({
            form: begin(),
            busy: false,
            status: { text: '', tone: 'bad' },
          }) as Opening<F>)
        : null
    },
    { immediate: true },
  )

  async function save(request: (form: F) => Promise<unknown>) {
    const mine = opening.value
    if (!mine || mine.busy) return
    mine.busy = true
    mine.status.text = ''
    try {
      await request(mine.form)
      saved(mine === opening.value)
    } catch (error) {
      mine.status.text = reasonOf(error)
      if (mine !== opening.value) useToast().error(`Not saved: ${mine.status.text}`)
    } finally {
      mine.busy = false
    }
  }

  return { opening, save }
}

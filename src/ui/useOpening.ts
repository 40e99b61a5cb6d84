import {
  effectScope,
  onScopeDispose,
  reactive,
  shallowRef,
  toRefs,
  watch,
  type WatchSource,
} from 'vue'
import { useActions, type Actions, type Told } from './useActions'

export interface Opening<F extends object> extends Actions {
  form: F
  /** What is closed may still be fading out. */
  isOpen: boolean
}

/**
 * What a dialog holds from the moment it opens until it closes, for dialogs that stay mounted. Each
 * opening begins anew, and an answer that comes after its dialog was closed leaves the next one
 * alone; a refusal is told by a toast then.
 */
export function useOpening<F extends object>(
  /** The dialog is open as long as this says something; another answer is another opening. */
  subject: WatchSource,
  close: () => void,
  begin: () => F = () => ({}) as F,
) {
  const opening = shallowRef<Opening<F>>()
  let end = () => {}
  watch(
    subject,
    (isOpen) => {
      end()
      if (isOpen) open()
    },
    { immediate: true },
  )
  onScopeDispose(() => end())

  function open() {
    const scope = effectScope(true)
    const actions = scope.run(() => useActions())!
    const mine = reactive({
      ...toRefs(actions),
      form: scope.run(begin)!,
      isOpen: true,
    }) as Opening<F>
    opening.value = mine
    end = () => {
      mine.isOpen = false
      scope.stop()
    }
  }

  /** Answers whether the hub did it; the dialog closes then. */
  async function run(request: (form: F) => Promise<unknown>, told?: Told): Promise<boolean> {
    const mine = opening.value
    if (!mine?.isOpen) return false
    const isDone = await mine.run(() => request(mine.form), { lead: '', ...told })
    if (isDone && mine.isOpen) close()
    return isDone
  }

  return { opening, run }
}

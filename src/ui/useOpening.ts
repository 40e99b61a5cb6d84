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
  /** False once the dialog was closed, even while it is still fading out. */
  isOpen: boolean
}

/**
 * Holds the state of a dialog that stays mounted while it is closed. Each time the dialog opens, it
 * gets a new `opening`. So a response that arrives after the dialog was closed doesn't affect the
 * next opening. If that response is an error, a toast shows it.
 */
export function useOpening<F extends object>(
  /**
   * The dialog is open while this is truthy. If it changes to another truthy value, the dialog
   * starts anew.
   */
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

  /**
   * Sends a request, and closes the dialog if it succeeds. Resolves to true if the request
   * succeeded.
   */
  async function run(request: (form: F) => Promise<unknown>, told?: Told): Promise<boolean> {
    const mine = opening.value
    if (!mine?.isOpen) return false
    const isDone = await mine.run(() => request(mine.form), { lead: '', ...told })
    if (isDone && mine.isOpen) close()
    return isDone
  }

  return { opening, run }
}

import {
  effectScope,
  onScopeDispose,
  reactive,
  shallowRef,
  toRefs,
  watch,
  type WatchSource,
} from 'vue'
import { useActions, type Actions, type OutcomeTexts } from './useActions'

export interface DialogState<F extends object> extends Actions {
  form: F
  /** False once the dialog was closed, even while it is still fading out. */
  isOpen: boolean
}

/**
 * Holds the state of a dialog that stays mounted while it is closed. Each time the dialog opens,
 * `dialog` becomes a new object. So a response that arrives after the dialog was closed doesn't
 * affect the next opening. If that response is an error, a toast shows it.
 */
export function useDialogState<F extends object>(
  /**
   * The dialog is open while this is truthy. If it changes to another truthy value, the dialog
   * starts anew.
   */
  subject: WatchSource,
  close: () => void,
  createForm: () => F = () => ({}) as F,
) {
  const dialog = shallowRef<DialogState<F>>()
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
    const newDialog = reactive({
      ...toRefs(actions),
      form: scope.run(createForm)!,
      isOpen: true,
    }) as DialogState<F>
    dialog.value = newDialog
    end = () => {
      newDialog.isOpen = false
      scope.stop()
    }
  }

  /**
   * Sends a request, and closes the dialog if it succeeds. Resolves to true if the request
   * succeeded.
   */
  async function run(
    request: (form: F) => Promise<unknown>,
    texts?: OutcomeTexts,
  ): Promise<boolean> {
    const currentDialog = dialog.value
    if (!currentDialog?.isOpen) return false
    const isDone = await currentDialog.run(() => request(currentDialog.form), {
      errorPrefix: '',
      ...texts,
    })
    if (isDone && currentDialog.isOpen) close()
    return isDone
  }

  return { dialog, run }
}

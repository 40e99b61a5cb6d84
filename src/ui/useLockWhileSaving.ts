import { useMutationObserver } from '@vueuse/core'
import { onScopeDispose, type Ref } from 'vue'

type Field = HTMLInputElement | HTMLTextAreaElement
type Place = Readonly<Ref<HTMLElement | null>>

const BUSY = '[aria-busy="true"]'
/**
 * These fields become read-only, because text can also be entered without clicks and keys, for
 * example by dictation. For all other controls it is enough that `blockInput` blocks clicks and
 * keys. Read-only date fields would also hide their calendar icon.
 */
const TEXTS = 'textarea, input:not([type=date], [type=time])'

/**
 * Locks the fields of a dialog while it saves, because text that is typed meanwhile would be lost.
 * While the last button in the footer is `loading`, all of them are locked. While the submit button
 * of a form in the dialog is, only that form is locked. The fields look the same, can be read and
 * keep the focus.
 */
export function useLockWhileSaving(content: Place, footer: Place, isChangeable: () => boolean) {
  let locked: HTMLElement | null = null
  let fields: Field[] = []
  let focused: HTMLElement | null = null

  function saved() {
    if (isChangeable()) return null
    if (footer.value?.lastElementChild?.matches(BUSY)) return content.value
    const submit = content.value?.querySelector<HTMLButtonElement>(`[type=submit]${BUSY}`)
    return submit?.form ?? null
  }

  function follow() {
    const next = saved()
    if (next === locked) return
    unlock()
    if (next) lock(next)
  }
  useMutationObserver([content, footer], follow, {
    subtree: true,
    childList: true,
    attributeFilter: ['aria-busy'],
  })
  onScopeDispose(unlock)

  function lock(part: HTMLElement) {
    locked = part
    locked.toggleAttribute('data-held', true)
    focused = document.activeElement as HTMLElement | null
    fields = [...locked.querySelectorAll<Field>(TEXTS)].filter((field) => !field.readOnly)
    for (const field of fields) field.readOnly = true
  }

  function unlock() {
    locked?.removeAttribute('data-held')
    for (const field of fields) field.readOnly = false
    // A control that was disabled during the save has lost the focus.
    const active = document.activeElement
    const isLost = active === document.body || active === content.value?.parentElement
    if (isLost && locked?.isConnected) focused?.focus({ preventScroll: true })
    locked = focused = null
    fields = []
  }

  /** Blocks clicks and keys in the locked part, except Tab and Escape. */
  function blockInput(event: Event) {
    const leadsOn = event instanceof KeyboardEvent && ['Tab', 'Escape'].includes(event.key)
    if (leadsOn || !locked?.contains(event.target as Node)) return
    event.preventDefault()
    event.stopPropagation()
  }

  return { blockInput, isLocked: () => locked !== null }
}

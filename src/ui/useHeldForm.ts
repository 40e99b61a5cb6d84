import { useMutationObserver } from '@vueuse/core'
import { onScopeDispose, type Ref } from 'vue'

type Field = HTMLInputElement | HTMLTextAreaElement
type Place = Readonly<Ref<HTMLElement | null>>

const BUSY = '[aria-busy="true"]'
/**
 * These fields become read-only, because text can also be entered without clicks and keys, by
 * dictation for example. For all others it is enough that `take` blocks clicks and keys. Read-only
 * date fields would also hide their calendar icon.
 */
const TEXTS = 'textarea, input:not([type=date], [type=time])'

/**
 * Locks the fields of a dialog while it saves, because text that is typed meanwhile would be lost.
 * Locks everything while the last button in the footer is `loading`, or a single form in the dialog
 * while its submit button is. The fields look the same, can be read and keep the focus.
 */
export function useHeldForm(content: Place, footer: Place, isChangeable: () => boolean) {
  let held: HTMLElement | null = null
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
    if (next === held) return
    release()
    if (next) hold(next)
  }
  useMutationObserver([content, footer], follow, {
    subtree: true,
    childList: true,
    attributeFilter: ['aria-busy'],
  })
  onScopeDispose(release)

  function hold(part: HTMLElement) {
    held = part
    held.toggleAttribute('data-held', true)
    focused = document.activeElement as HTMLElement | null
    fields = [...held.querySelectorAll<Field>(TEXTS)].filter((field) => !field.readOnly)
    for (const field of fields) field.readOnly = true
  }

  function release() {
    held?.removeAttribute('data-held')
    for (const field of fields) field.readOnly = false
    // A control that was disabled during the save has lost the focus.
    const active = document.activeElement
    const isLost = active === document.body || active === content.value?.parentElement
    if (isLost && held?.isConnected) focused?.focus({ preventScroll: true })
    held = focused = null
    fields = []
  }

  /** Blocks clicks and keys in the locked part, except Tab and Escape. */
  function take(event: Event) {
    const leadsOn = event instanceof KeyboardEvent && ['Tab', 'Escape'].includes(event.key)
    if (leadsOn || !held?.contains(event.target as Node)) return
    event.preventDefault()
    event.stopPropagation()
  }

  return { take, isHeld: () => held !== null }
}

import { useMutationObserver } from '@vueuse/core'
import { onScopeDispose, type Ref } from 'vue'

type Field = HTMLInputElement | HTMLTextAreaElement
type Place = Readonly<Ref<HTMLElement | null>>

const BUSY = '[aria-busy="true"]'
/** Into the others nothing comes but by presses and keys; dates would show no calendar meanwhile. */
const TEXTS = 'textarea, input:not([type=date], [type=time])'

/**
 * What is being saved can't be changed: the answer would drop whatever was typed meanwhile. That is all
 * of a dialog while the last button of its footer is `loading`, or a form in it while the form's own
 * submit button is. Until then it looks as before, can be read, and keeps the focus.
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
    // What was disabled while it was saved has lost the focus.
    const active = document.activeElement
    const isLost = active === document.body || active === content.value?.parentElement
    if (isLost && held?.isConnected) focused?.focus({ preventScroll: true })
    held = focused = null
    fields = []
  }

  /** Takes presses and keys, but not those that lead elsewhere. */
  function take(event: Event) {
    const leadsOn = event instanceof KeyboardEvent && ['Tab', 'Escape'].includes(event.key)
    if (leadsOn || !held?.contains(event.target as Node)) return
    event.preventDefault()
    event.stopPropagation()
  }

  return { take, isHeld: () => held !== null }
}

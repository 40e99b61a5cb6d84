import { useMutationObserver } from '@vueuse/core'
import { onScopeDispose, type Ref } from 'vue'

type Field = HTMLInputElement | HTMLTextAreaElement
type ElementRef = Readonly<Ref<HTMLElement | null>>

const BUSY_SELECTOR = '[aria-busy="true"]'
/**
 * The fields that become read-only, because text can also be entered without clicks and keys, for
 * example by dictation. For all other controls it is enough that `blockInput` blocks clicks and
 * keys. Date and time fields aren't included, because their icon would disappear.
 */
const TEXT_FIELDS = 'textarea, input:not([type=date], [type=time])'

/**
 * Locks the fields of a dialog while it saves, because text that is typed meanwhile would be lost.
 * While the last button in the footer is `loading`, all fields are locked. While the submit button
 * of a form in the dialog is `loading`, only the fields of that form are locked. Locked fields look
 * the same, can be read and keep the focus.
 */
export function useLockWhileSaving(
  content: ElementRef,
  footer: ElementRef,
  isEditable: () => boolean,
) {
  let lockedPart: HTMLElement | null = null
  let fields: Field[] = []
  let focusedElement: HTMLElement | null = null

  function findSavingPart() {
    if (isEditable()) return null
    if (footer.value?.lastElementChild?.matches(BUSY_SELECTOR)) return content.value
    const submit = content.value?.querySelector<HTMLButtonElement>(`[type=submit]${BUSY_SELECTOR}`)
    return submit?.form ?? null
  }

  function updateLock() {
    const next = findSavingPart()
    if (next === lockedPart) return
    unlock()
    if (next) lock(next)
  }
  useMutationObserver([content, footer], updateLock, {
    subtree: true,
    childList: true,
    attributeFilter: ['aria-busy'],
  })
  onScopeDispose(unlock)

  function lock(part: HTMLElement) {
    lockedPart = part
    lockedPart.toggleAttribute('data-held', true)
    focusedElement = document.activeElement as HTMLElement | null
    fields = [...lockedPart.querySelectorAll<Field>(TEXT_FIELDS)].filter((field) => !field.readOnly)
    for (const field of fields) field.readOnly = true
  }

  function unlock() {
    lockedPart?.removeAttribute('data-held')
    for (const field of fields) field.readOnly = false
    // If the focused control was disabled during the save, it has lost the focus. Focus it again.
    const active = document.activeElement
    const isLost = active === document.body || active === content.value?.parentElement
    if (isLost && lockedPart?.isConnected) focusedElement?.focus({ preventScroll: true })
    lockedPart = focusedElement = null
    fields = []
  }

  /** Blocks clicks and keys in the locked part, except Tab and Escape. */
  function blockInput(event: Event) {
    const isNavigationKey = event instanceof KeyboardEvent && ['Tab', 'Escape'].includes(event.key)
    if (isNavigationKey || !lockedPart?.contains(event.target as Node)) return
    event.preventDefault()
    event.stopPropagation()
  }

  return { blockInput, isLocked: () => lockedPart !== null }
}

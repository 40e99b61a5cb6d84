import { computed, getCurrentInstance, onActivated, onDeactivated, onScopeDispose, ref } from 'vue'

/** What the kit can neither do nor know by itself. The app hands it in, once. */
interface Surroundings {
  toast(type: 'success' | 'error', message: string): void
  /** Answers later whether the same person is still signed in. */
  sameSession(): () => boolean
  /** What the open page is called. */
  pageName(): string
}

let around: Surroundings = { toast() {}, sameSession: () => () => true, pageName: () => '' }
export const handInSurroundings = (given: Surroundings) => {
  around = given
}

/**
 * Whoever asks the hub for something hears of a refusal also when he has left the place that would
 * have shown it. The answer is called when something is asked: it notes who asks, and on which page.
 */
export function useAsker() {
  let isGone = false
  onScopeDispose(() => (isGone = true))
  // A tab that is kept shows nothing either until somebody comes back to it.
  if (getCurrentInstance()) {
    onDeactivated(() => (isGone = true))
    onActivated(() => (isGone = false))
  }

  return () => {
    const isSame = around.sameSession()
    const page = isGone ? '' : around.pageName()
    /** Elsewhere it has to say what it speaks of. */
    const refused = (reason: string) => {
      if (isSame()) around.toast('error', isGone && page ? `${reason} (${page})` : reason)
    }
    return {
      isSame,
      refused,
      refusedIfGone: (reason: string) => isGone && refused(reason),
      done: (text: string) => isSame() && around.toast('success', text),
    }
  }
}

/**
 * Why the hub refused, for a place that shows it in a way of its own. It is emptied whenever
 * something is asked; what is written after the place has gone is told by a toast.
 */
export function useRefusal() {
  const text = ref('')
  const ask = useAsker()
  let asker = ask()
  return computed({
    get: () => text.value,
    set(next) {
      text.value = next
      if (next) asker.refusedIfGone(next)
      else asker = ask()
    },
  })
}

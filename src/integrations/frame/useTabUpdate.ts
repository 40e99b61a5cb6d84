import { getCurrentInstance, onScopeDispose } from 'vue'

type Emit = (event: 'update', told?: string) => void

/**
 * Tells the page that the integration changed, which makes the tab anew. That waits for whoever is
 * typing in another field, for the tab's other requests, and where one was refused: neither what is on
 * its way nor what somebody typed is thrown away. A tab that is left doesn't wait.
 */
export function useTabUpdate(emit: Emit) {
  const instance = getCurrentInstance()
  let requests = 0
  const holds: (() => boolean)[] = []
  /** The hub has taken something that the page's record doesn't say yet. */
  let isOutdated = false
  let due: { told?: string } | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  const place = () => (instance?.subTree.el as Element | null | undefined)?.parentElement
  const isTyping = () => {
    const field = document.activeElement
    return Boolean(
      field?.matches('input:not([type=checkbox], [type=radio], [type=range]), textarea') &&
      place()?.contains(field),
    )
  }

  function settle() {
    if (!due || requests > 0 || holds.some((isHeld) => isHeld())) return
    if (isTyping()) {
      document.activeElement!.addEventListener('blur', () => setTimeout(settle), { once: true })
      return
    }
    const { told } = due
    due = undefined
    isOutdated = false
    emit('update', told)
  }

  onScopeDispose(() => {
    clearTimeout(timer)
    due = undefined
    if (isOutdated) emit('update')
  })

  return {
    /** Holds the update back for fields that keep what the hub refused. */
    holdWhile: (isHeld: () => boolean) => holds.push(isHeld),
    /** Runs a request that the tab must live to see the end of. */
    async during<T>(request: Promise<T>): Promise<T> {
      requests++
      try {
        const answer = await request
        isOutdated = true
        return answer
      } finally {
        requests--
        // After what follows the request, which may ask for an update of its own.
        setTimeout(settle)
      }
    },
    /** `after`: in milliseconds, for what the hub itself needs time to know. */
    changed(told?: string, after = 0) {
      clearTimeout(timer)
      isOutdated = true
      const ask = () => {
        due = { told: told ?? due?.told }
        settle()
      }
      if (after) timer = setTimeout(ask, after)
      else ask()
    },
  }
}

import { getCurrentInstance, onScopeDispose } from 'vue'

type Emit = (event: 'update', told?: string) => void

/**
 * Tells the page that the integration changed, which makes the tab anew. That waits for whoever is
 * typing in another field, and for the tab's other requests: nothing on its way is thrown away.
 */
export function useTabUpdate(emit: Emit) {
  const instance = getCurrentInstance()
  let requests = 0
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
    if (!due || requests > 0) return
    if (isTyping()) {
      document.activeElement!.addEventListener('blur', () => setTimeout(settle), { once: true })
      return
    }
    const { told } = due
    due = undefined
    emit('update', told)
  }

  onScopeDispose(() => {
    due = undefined
    clearTimeout(timer)
  })

  return {
    /** Runs a request that the tab must live to see the end of. */
    async during<T>(request: Promise<T>): Promise<T> {
      requests++
      try {
        return await request
      } finally {
        requests--
        // After what follows the request, which may ask for an update of its own.
        setTimeout(settle)
      }
    },
    /** `after`: in milliseconds, for what the hub itself needs time to know. */
    changed(told?: string, after = 0) {
      clearTimeout(timer)
      const ask = () => {
        due = { told: told ?? due?.told }
        settle()
      }
      if (after) timer = setTimeout(ask, after)
      else ask()
    },
  }
}

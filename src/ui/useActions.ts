import { reactive } from 'vue'
import { noticeDialog } from './confirmDialog'
import { useRequestToasts } from './useRequestToasts'
import { useStatusLine, type StatusLine } from './useStatusLine'

/** The texts that tell the user how a request went. */
export interface OutcomeTexts {
  /** Shown after a success. Leave it out if the user can see the success anyway. */
  done?: string
  /** Shown if the error has no message of its own. */
  failed?: string
  /**
   * Put before the error's message. Defaults to "Error: " in a status line, and to nothing
   * elsewhere.
   */
  errorPrefix?: string
  /** The text for the console after a failure. Defaults to `failed`. */
  log?: string
  /**
   * The request changes nothing. If it fails after the user has left the page, no toast is shown.
   */
  isReadOnly?: boolean
}

export interface Actions {
  /** A request is running. */
  busy: boolean
  /** The text for a `UiStatusLine`. It stays empty if the outcome is shown in toasts or notices. */
  status: StatusLine
  /**
   * Sends a request and resolves to true if it succeeded. While another request is running, it does
   * nothing and resolves to false. `texts` can be just the text to show after a success.
   */
  run(request: () => Promise<unknown>, texts?: string | OutcomeTexts): Promise<boolean>
  fail(error: unknown): void
}

/**
 * Sends the requests of a section or dialog, one at a time, and shows how they went. By default,
 * `status` holds the text for the section's `UiStatusLine`: a success for 3 s, an error until the
 * next request. Pass another section's `status` to share its line, `'toast'` for toasts, or
 * `'notice'` for messages that the user has to close. If the section is gone when a request fails,
 * a toast shows the error.
 */
export function useActions(where: StatusLine | 'toast' | 'notice' = useStatusLine()): Actions {
  const isLine = typeof where !== 'string'
  const status = isLine ? where : useStatusLine()
  const beginRequest = useRequestToasts()

  function showError(error: unknown, texts: OutcomeTexts = {}, toasts = beginRequest()) {
    const { errorPrefix = isLine ? 'Error: ' : '', failed, isReadOnly } = texts
    const text = errorPrefix + reasonOf(error, failed)
    if (isLine) {
      status.show(text, 'bad', Infinity)
      if (!isReadOnly) toasts.showErrorIfGone(text)
    } else if (where === 'toast') toasts.showError(text)
    else if (toasts.isSameSession()) void noticeDialog(text)
  }

  const actions = reactive<Actions>({
    busy: false,
    status,
    async run(request, how = {}) {
      if (actions.busy) return false
      const texts = typeof how === 'string' ? { done: how } : how
      const toasts = beginRequest()
      actions.busy = true
      status.clear()
      try {
        await request()
        if (texts.done && isLine) status.show(texts.done, 'good')
        else if (texts.done) toasts.done(texts.done)
        return true
      } catch (error) {
        const log = texts.log ?? texts.failed
        if (log) console.error(`${log}:`, error)
        showError(error, texts, toasts)
        return false
      } finally {
        actions.busy = false
      }
    },
    fail: (error) => showError(error),
  })
  return actions
}

export const reasonOf = (error: unknown, fallback = 'Unknown error'): string =>
  (error instanceof Error && error.message) || fallback

import { shallowRef } from 'vue'

export interface ConfirmOptions {
  title: string
  message?: string
  confirmLabel?: string
  cancelLabel?: string
  /** A third answer: a no that says more than no. */
  furtherNo?: { label: string; onSelect(): void }
  danger?: boolean
  /** Only its buttons answer it: neither a tap beside it nor Back does. */
  persistent?: boolean
  /** The person has to type exactly this before the answer can be yes. */
  requireText?: string
  /** Nothing is asked: there is only the one button. */
  notice?: boolean
  /** The question closes by itself, as a no, once this has happened. */
  moot?: Promise<unknown>
}

interface Question extends ConfirmOptions {
  answer(yes: boolean): void
}

/** The question on the screen; `UiConfirmHost` draws it. */
export const question = shallowRef<Question>()

/** Between two questions, so that a double tap on one does not answer the next. */
const pause = 300
let turn = Promise.resolve()

/** Asks a question. Closing it in any way is a no. A second one waits until the first is answered. */
export function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  const answer = turn.then(() => ask(options))
  turn = answer.then(() => new Promise((resolve) => setTimeout(resolve, pause)))
  return answer
}

/** Asks whoever would lose what he has typed or changed. */
export const discardDialog = (more?: Pick<ConfirmOptions, 'message' | 'moot'>): Promise<boolean> =>
  confirmDialog({
    title: 'Discard unsaved changes?',
    confirmLabel: 'Discard',
    danger: true,
    ...more,
  })

/** Tells what nobody may miss: it stays until it has been read. */
export async function noticeDialog(title: string, message?: string): Promise<void> {
  await confirmDialog({ title, message, notice: true })
}

function ask(options: ConfirmOptions) {
  return new Promise<boolean>((resolve) => {
    const asked: Question = {
      ...options,
      answer(yes) {
        if (question.value === asked) question.value = undefined
        resolve(yes)
      },
    }
    question.value = asked
    void options.moot?.then(() => asked.answer(false))
  })
}

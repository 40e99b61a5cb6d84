import { shallowRef } from 'vue'

export interface ConfirmOptions {
  title: string
  message?: string
  confirmLabel?: string
  cancelLabel?: string
  /** A third button. It calls `onSelect`, and the promise resolves to false. */
  extraButton?: { label: string; onSelect(): void }
  danger?: boolean
  /** Only the buttons close the question, not Back or a click outside. */
  persistent?: boolean
  /** The user has to type exactly this text before they can confirm. */
  requireText?: string
  /** Shows a message with a single button. */
  notice?: boolean
  /** When this promise resolves, the question is no longer needed and closes as cancelled. */
  cancelWhen?: Promise<unknown>
}

interface Question extends ConfirmOptions {
  answer(yes: boolean): void
}

/** The question that is open now. `UiConfirmHost` shows it. */
export const question = shallowRef<Question>()

/** Milliseconds between two questions, so that a double tap on one doesn't answer the next. */
const pauseMs = 300
let previousQuestion = Promise.resolve()

/**
 * Asks the user a question. Resolves to true if they confirm, and to false if they cancel or close
 * it. If another question is open, this one waits.
 */
export function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  const answer = previousQuestion.then(() => openQuestion(options))
  previousQuestion = answer.then(() => new Promise((resolve) => setTimeout(resolve, pauseMs)))
  return answer
}

/** Asks whether to discard what the user has typed or changed. */
export const discardDialog = (
  more?: Pick<ConfirmOptions, 'message' | 'cancelWhen'>,
): Promise<boolean> =>
  confirmDialog({
    title: 'Discard unsaved changes?',
    confirmLabel: 'Discard',
    danger: true,
    ...more,
  })

/** Shows an important message that stays until the user closes it. */
export async function noticeDialog(title: string, message?: string): Promise<void> {
  await confirmDialog({ title, message, notice: true })
}

function openQuestion(options: ConfirmOptions) {
  return new Promise<boolean>((resolve) => {
    const newQuestion: Question = {
      ...options,
      answer(yes) {
        if (question.value === newQuestion) question.value = undefined
        resolve(yes)
      },
    }
    question.value = newQuestion
    void options.cancelWhen?.then(() => newQuestion.answer(false))
  })
}

import { within } from '@/core/async'
import { sameSession } from '@/core/session'
import { confirmDialog } from '@/ui/confirmDialog'

const ANSWER_MS = 5000

/**
 * Whoever calls for help has to know whether it was heard: a call that fails, or that nobody answers,
 * says so and can be repeated, wherever in the app its caller is by then.
 */
export async function raisePanicAlarm(send: () => Promise<void>): Promise<void> {
  const isSame = sameSession()
  let wantsHelp = true
  while (wantsHelp && isSame()) {
    const reason = await failureOf(send())
    if (!reason || !isSame()) return
    wantsHelp = await confirmDialog({
      title: 'The panic alarm was not confirmed',
      message: `${reason}\nIt may be that nobody has been alerted.`,
      confirmLabel: 'Try again',
      persistent: true,
    })
  }
}

async function failureOf(call: Promise<void>): Promise<string> {
  try {
    const isAnswered = await within(
      ANSWER_MS,
      call.then(() => true),
    )
    return isAnswered ? '' : 'The hub did not answer'
  } catch (error) {
    return (error as Error).message || 'The hub could not be reached'
  }
}

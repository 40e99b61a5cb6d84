import { withTimeout } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { sameSession } from '@/core/session'
import { ApiError } from '@/core/transport'
import { confirmDialog } from '@/ui/confirmDialog'

const RESPONSE_TIMEOUT_MS = 5000

/**
 * Sends a panic alarm, and makes sure that the user learns if it failed. If the request fails, or
 * there is no response within a few seconds, a dialog warns that the alarm wasn't confirmed, and
 * offers to send it again. The dialog appears on whatever page the user is by then.
 * If there was no response, the dialog closes by itself when the response arrives after all, or
 * when an event reports an alarm in a zone that had none before. If the hub refused the request,
 * the dialog stays until the user closes it.
 */
export async function raisePanicAlarm(
  zoneId: string,
  send: () => Promise<void>,
  /**
   * True if an alarm may already be active in the zone. An alarm event then doesn't prove that the
   * hub has received this panic alarm.
   */
  mayBeActive: () => boolean,
): Promise<void> {
  const isSameSession = sameSession()
  let confirm = () => {}
  /**
   * True if an alarm event of the zone confirms this request, because no alarm was active before.
   */
  let confirmsRequest = false
  const stopListeners = [
    onHubEvent<ZoneEvent>('security:alarm_triggered', (event) => handleEvent(event, true)),
    onHubEvent<ZoneEvent>('security:zone_updated', (event) =>
      handleEvent(event, event.alarmActive),
    ),
  ]
  function handleEvent(event: ZoneEvent, isAlarmed = false) {
    if (confirmsRequest && isAlarmed && String(event.zoneId) === zoneId) confirm()
  }

  let shouldSend = true
  while (shouldSend && isSameSession()) {
    let isConfirmed = false
    const confirmed = new Promise<void>((resolve) => {
      confirm = () => {
        isConfirmed = true
        resolve()
      }
    })
    confirmsRequest = !mayBeActive()
    const request = send()
    request.then(
      () => confirm(),
      (error) => {
        if (error instanceof ApiError) confirmsRequest = false
      },
    )
    const failure = await failureOf(request)
    const isRefused = failure instanceof ApiError
    if ((isConfirmed && !isRefused) || !isSameSession()) break
    shouldSend = await confirmDialog({
      title: 'The panic alarm was not confirmed',
      message: `${failure?.message || 'The hub could not be reached'}\nIt may be that nobody has been alerted.`,
      confirmLabel: 'Try again',
      persistent: true,
      cancelWhen: isRefused ? undefined : confirmed,
    })
  }
  for (const stopListener of stopListeners) stopListener()
}

interface ZoneEvent {
  zoneId: string | number
  alarmActive?: boolean
}

async function failureOf(call: Promise<void>): Promise<Error | undefined> {
  try {
    const hasResponse = await withTimeout(
      RESPONSE_TIMEOUT_MS,
      call.then(() => true),
    )
    return hasResponse ? undefined : new Error("The hub didn't respond")
  } catch (error) {
    return error as Error
  }
}

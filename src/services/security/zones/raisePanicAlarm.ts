import { within } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { sameSession } from '@/core/session'
import { ApiError } from '@/core/transport'
import { confirmDialog } from '@/ui/confirmDialog'

const ANSWER_MS = 5000

/**
 * Whoever calls for help has to know whether it was heard: a call that fails, or that nobody answers,
 * says so and can be repeated, wherever in the app its caller is by then. Where the hub is silent, its
 * late answer ends the warning, and so does the alarm of a zone that was quiet before. A refusal
 * stays until somebody has read it.
 */
export async function raisePanicAlarm(
  zoneId: string,
  send: () => Promise<void>,
  /** Whether the zone may be sounding already. */
  isSounding: () => boolean,
): Promise<void> {
  const isSame = sameSession()
  let confirm = () => {}
  /** Whether an alarm of the zone can only be the one that was asked for. */
  let isTelling = false
  const offs = [
    onHubEvent<ZoneEvent>('security:alarm_triggered', (event) => hear(event, true)),
    onHubEvent<ZoneEvent>('security:zone_updated', (event) => hear(event, event.alarmActive)),
  ]
  function hear(event: ZoneEvent, isAlarmed = false) {
    if (isTelling && isAlarmed && String(event.zoneId) === zoneId) confirm()
  }

  let wantsHelp = true
  while (wantsHelp && isSame()) {
    let isConfirmed = false
    const confirmed = new Promise<void>((resolve) => {
      confirm = () => {
        isConfirmed = true
        resolve()
      }
    })
    isTelling = !isSounding()
    const call = send()
    call.then(
      () => confirm(),
      (error) => {
        if (error instanceof ApiError) isTelling = false
      },
    )
    const failure = await failureOf(call)
    const isRefused = failure instanceof ApiError
    if ((isConfirmed && !isRefused) || !isSame()) break
    wantsHelp = await confirmDialog({
      title: 'The panic alarm was not confirmed',
      message: `${failure?.message || 'The hub could not be reached'}\nIt may be that nobody has been alerted.`,
      confirmLabel: 'Try again',
      persistent: true,
      moot: isRefused ? undefined : confirmed,
    })
  }
  for (const off of offs) off()
}

interface ZoneEvent {
  zoneId: string | number
  alarmActive?: boolean
}

async function failureOf(call: Promise<void>): Promise<Error | undefined> {
  try {
    const isAnswered = await within(
      ANSWER_MS,
      call.then(() => true),
    )
    return isAnswered ? undefined : new Error("The hub didn't respond")
  } catch (error) {
    return error as Error
  }
}

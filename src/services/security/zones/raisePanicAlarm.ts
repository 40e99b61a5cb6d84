import { within } from '@/core/async'
import { onHubEvent } from '@/core/hubEvents'
import { sameSession } from '@/core/session'
import { confirmDialog } from '@/ui/confirmDialog'

const ANSWER_MS = 5000

/**
 * Whoever calls for help has to know whether it was heard: a call that fails, or that nobody answers,
 * says so and can be repeated, wherever in the app its caller is by then. An answer that comes late,
 * or the zone's own alarm, ends the warning.
 */
export async function raisePanicAlarm(zoneId: string, send: () => Promise<void>): Promise<void> {
  const isSame = sameSession()
  let confirm = () => {}
  const confirmed = new Promise<void>((resolve) => (confirm = resolve))
  const offs = [
    onHubEvent<ZoneEvent>('security:alarm_triggered', (event) => hear(event, true)),
    onHubEvent<ZoneEvent>('security:zone_updated', (event) => hear(event, event.alarmActive)),
  ]
  function hear(event: ZoneEvent, isAlarmed = false) {
    if (isAlarmed && String(event.zoneId) === zoneId) confirm()
  }

  let wantsHelp = true
  while (wantsHelp && isSame()) {
    const call = send()
    call.then(confirm, () => {})
    const reason = await failureOf(Promise.race([call, confirmed]))
    if (!reason || !isSame()) break
    wantsHelp = await confirmDialog({
      title: 'The panic alarm was not confirmed',
      message: `${reason}\nIt may be that nobody has been alerted.`,
      confirmLabel: 'Try again',
      persistent: true,
      moot: confirmed,
    })
  }
  for (const off of offs) off()
}

interface ZoneEvent {
  zoneId: string | number
  alarmActive?: boolean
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

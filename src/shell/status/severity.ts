interface Look {
  icon: string
  text: string
  fill: string
}

const error: Look = { icon: 'error', text: 'text-bad', fill: 'bg-bad' }
const warning: Look = { icon: 'warning', text: 'text-warn', fill: 'bg-warn' }
const info: Look = { icon: 'info', text: 'text-info', fill: 'bg-info' }

const looks: Record<string, Look> = {
  critical: error,
  error,
  warning,
  unknown: { icon: 'help', text: 'text-muted', fill: 'bg-muted' },
  none: { icon: 'check_circle', text: 'text-good', fill: 'bg-good' },
}

/** Returns the icon and colour of a status level or of an event's severity. */
export const severityLook = (severity: string): Look => looks[severity] ?? info

/** The colours of the log's entries, by event type. All other types are grey. */
const tones: Record<string, string> = {
  ZONE_STARTED: 'accent',
  SCHEDULE_RUN: 'info',
  SCHEDULE_SKIPPED: 'warn',
  RAIN_DELAY_STARTED: 'warn',
  RAIN_DELAY_ENDED: 'warn',
  LEAK_DETECTED: 'bad',
  LEAK_CLEARED: 'good',
  WATER_REFILL_STARTED: 'info',
  WATER_REFILL_STOPPED: 'info',
  LOW_WATER: 'heat',
  MAINTENANCE_STARTED: 'heat',
  MAINTENANCE_ENDED: 'heat',
  CHEMICAL_ALERT: 'bad',
  CHEMICAL_CLEARED: 'good',
  TEMPERATURE_ALERT: 'bad',
  TEMPERATURE_CLEARED: 'good',
  FILTER_BACKWASH: 'info',
  COVER_OPENED: 'violet',
  COVER_CLOSED: 'violet',
  FILL_STARTED: 'cool',
  FILL_STOPPED: 'cool',
}

/** Events that report the end of something are paler than others. */
export const eventStyle = (eventType: string) => ({
  background: `var(--c-${Object.hasOwn(tones, eventType) ? tones[eventType] : 'faint'})`,
  opacity: /_(ENDED|STOPPED|CLOSED)$/.test(eventType) ? 0.6 : 1,
})

const dateAndTime = { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' } as const

export function eventTime(createdAt: string): string {
  const date = new Date(createdAt)
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleString(undefined, dateAndTime)
}

export interface TimerForm {
  label: string
  sound: string
  /** Null while a field is empty. */
  hours: number | null
  minutes: number | null
  seconds: number | null
}

export const emptyTimerForm = (): TimerForm => ({
  label: '',
  sound: 'gentle-chime',
  hours: 0,
  minutes: 5,
  seconds: 0,
})

/** Returns the timer's length in seconds. */
export const durationOf = ({ hours, minutes, seconds }: TimerForm): number =>
  (hours ?? 0) * 3600 + (minutes ?? 0) * 60 + (seconds ?? 0)

/** Returns the request's body, or null if the name or the time is missing. */
export function timerFieldsOf(form: TimerForm) {
  const { label, sound } = form
  const duration = durationOf(form)
  return label.trim() && duration > 0 ? { label, sound, duration } : null
}

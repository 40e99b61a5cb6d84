const time = new Intl.DateTimeFormat(undefined, {
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
})

/** When something was logged, to the second; nothing where the hub sent no time. */
export function timeOfDay(timestamp: string | number): string {
  const date = new Date(timestamp)
  return Number.isNaN(date.getTime()) ? '' : time.format(date)
}

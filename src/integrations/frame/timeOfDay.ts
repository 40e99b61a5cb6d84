const timeFormat = new Intl.DateTimeFormat(undefined, {
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
})

/** Formats a timestamp as a time with seconds. Without a valid timestamp, the text is empty. */
export function timeOfDay(timestamp: string | number): string {
  const date = new Date(timestamp)
  return Number.isNaN(date.getTime()) ? '' : timeFormat.format(date)
}

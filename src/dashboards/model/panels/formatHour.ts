const twoDigits = (number: number) => String(number).padStart(2, '0')

/** Formats an hour with a fraction as a time: 6.25 becomes 06:15. */
export const formatHour = (hour: number) =>
  `${twoDigits(Math.floor(hour))}:${twoDigits(Math.round((hour % 1) * 60))}`

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** Hours and their fraction as on a clock: 6.25 is 06:15. */
export const formatHour = (hour: number) =>
  `${twoDigits(Math.floor(hour))}:${twoDigits(Math.round((hour % 1) * 60))}`

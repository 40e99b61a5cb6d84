const two = (number: number) => String(number).padStart(2, '0')

/** Hours and their fraction as on a clock: 6.25 is 06:15. */
export const formatHour = (hour: number) =>
  `${two(Math.floor(hour))}:${two(Math.round((hour % 1) * 60))}`

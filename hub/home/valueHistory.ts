/*
 * Turns one value into a list of points for a chart. The logging type decides the path: measured
 * values become averages per interval, counters become totals with increases, and other logged
 * values become a list of changes. The first two share divideRange, which limits the number of
 * points, while the third joins recorded changes to invented earlier ones. Random shifts are
 * seeded with the value's id and the day, so the seeds stay the same between requests.
 */
import { seededRandom, curveOf, rateOf, roundValue, sunHours } from './curves'
import type { Change, SentValue, Source } from './home'

/*
 * Calculates the history of a value when a client requests it, for up to a year. If the requested
 * time range ends now, the last point is the current value.
 */

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/**
 * Must ascend, because divideRange takes the first size that fits.
 */
const STEPS = [1, 5, 15, 30, 60, 120, 180, 360, 720, 1440].map((minutes) => minutes * MINUTE)
const MAX_POINTS = 400

const colors: Record<string, string> = {
  '°C': '#f97316',
  '%': '#38bdf8',
  ppm: '#22c55e',
  W: '#eab308',
  kWh: '#22c55e',
}

/**
 * `avg`, `min` and `max` are set for measured values, `delta` for counters, and `source` for
 * switched values.
 */
interface Point {
  timestamp: string
  value: unknown
  avg?: number
  min?: number
  max?: number
  delta?: number
  source?: string
}

/**
 * `changes` must be sorted from oldest to newest, and matters only for switched values. An empty
 * or reversed range, or a value that isn't logged, gives no points but still the unit, range and
 * colours.
 */
export function historyOf(
  value: SentValue,
  changes: Change[],
  start: number,
  end: number,
  now: number,
) {
  const { loggingType = 'None', unit, decimalPlaces, min_value, max_value } = value
  let data: Point[] = []
  if (start < end) {
    if (loggingType === 'Analog') data = averages(value, start, end, now)
    else if (loggingType === 'Counter') data = increases(value, start, end, now)
    else if (loggingType !== 'None') data = switchedValues(value, changes, start, end, now)
  }
  return {
    data,
    loggingType,
    unit,
    decimalPlaces,
    range: min_value === undefined ? undefined : { min: min_value, max: max_value },
    colors: colors[unit ?? ''] ? { max: colors[unit ?? ''] } : undefined,
  }
}

/**
 * Divides a time range into intervals of `step` milliseconds that end at round times, such as full
 * hours. `times` contains the end of each interval, and finally the end of the range.
 */
function divideRange(start: number, end: number): { step: number; times: number[] } {
  // For 24 hours, 1 minute would give 1440 intervals and 5 minutes gives 288, so the step is 5
  // minutes. Ranges beyond 400 days keep the step of a day and exceed the limit.
  const step = STEPS.find((size) => (end - start) / size <= MAX_POINTS) ?? DAY
  const times: number[] = []
  // Rounds up to a multiple of the step, counted in UTC: with 5 minutes, a start at 10:03 gives
  // 10:05 first. `time < end` keeps the end from appearing twice.
  for (let time = Math.ceil(start / step) * step; time < end; time += step) times.push(time)
  return { step, times: [...times, end] }
}

function averages(value: SentValue, start: number, end: number, now: number): Point[] {
  const currentValue = Number(value.currentValue)
  // Without a curve the history is a flat line at the current value, and the offset below is 0.
  const curve = curveOf(value) ?? (() => currentValue)
  // The history follows the curve of the value but has to end at the current value, which may
  // differ from the curve. So the difference is added to the latest points, and fades out further
  // back in time. Otherwise the history would end with a jump.
  const offset = currentValue - curve(now)
  // With a current value of 22 and a curve at 21, the offset is 1 now, about 0.37 an hour ago and
  // 0.05 three hours ago.
  const valueAt = (time: number) => curve(time) + offset * Math.exp((time - now) / HOUR)
  const { step, times } = divideRange(start, end)
  return times.map((time) => {
    // Samples backwards from the interval's end. The interval's start is left out, as it's the end
    // of the previous one.
    const samples = [0, 0.25, 0.5, 0.75].map((part) => valueAt(time - part * step))
    const average = time === now ? currentValue : samples.reduce((sum, sample) => sum + sample) / 4
    return {
      timestamp: new Date(time).toISOString(),
      value: roundValue(average, value),
      avg: roundValue(average, value),
      min: roundValue(Math.min(average, ...samples), value),
      max: roundValue(Math.max(average, ...samples), value),
    }
  })
}

/**
 * Only the current total is known, so the totals are calculated backwards from it, by subtracting
 * the increase of each interval.
 */
function increases(value: SentValue, start: number, end: number, now: number): Point[] {
  const rate = rateOf(value)
  const increaseBetween = (from: number, to: number) => {
    // One part per 15 minutes, but at most 24: an hour has 4 parts, a day 24. The minimum of 1
    // prevents a division by zero when the range starts exactly on a step and the first interval
    // is empty.
    const parts = Math.max(1, Math.min(24, Math.round((to - from) / (15 * MINUTE))))
    let sum = 0
    for (let part = 0; part < parts; part++) {
      sum += rate(from + ((part + 0.5) / parts) * (to - from))
    }
    // The rate is per hour, so an average of 600 over half an hour adds 300.
    return (sum / parts) * ((to - from) / HOUR)
  }
  const { times } = divideRange(start, end)
  let total = Number(value.currentValue) - (end < now ? increaseBetween(end, now) : 0)
  return times
    .map((time, index) => {
      const delta = increaseBetween(times[index - 1] ?? start, time)
      return { time, delta }
    })
    .reverse()
    .map(({ time, delta }) => {
      const point = {
        timestamp: new Date(time).toISOString(),
        value: roundValue(total, value),
        delta: roundValue(delta, value),
      }
      // Subtracted after the point is made, because a point holds the total at the end of its
      // interval. With a total of 100 and a last increase of 3, the point before it gets 97.
      total -= delta
      return point
    })
    .reverse()
}

/**
 * Returns the history of a value that is switched or set. For the time before the first recorded
 * change, the history is invented: each day shows what the household usually does.
 */
function switchedValues(
  value: SentValue,
  changes: Change[],
  start: number,
  end: number,
  now: number,
): Point[] {
  const firstChangeAt = changes[0] ? Date.parse(changes[0].timestamp) : now
  const initialValue = changes[0] ? changes[0].before : value.currentValue
  const usualChanges: Point[] = []
  // Begins a day early, so that there is usually a change before `start` that tells the value at
  // the start.
  const day = new Date(start - DAY)
  day.setHours(0, 0, 0, 0)
  // Steps by calendar day rather than by 24 hours, so that `day` stays at local midnight when the
  // clocks change.
  for (; day.getTime() < Math.min(end, firstChangeAt); day.setDate(day.getDate() + 1)) {
    const routine = ordinaryDay(value, day.getTime())
    usualChanges.push(...routine.sort((a, b) => (a.timestamp < b.timestamp ? -1 : 1)))
  }
  const pastChanges = usualChanges.filter(({ timestamp }) => Date.parse(timestamp) < firstChangeAt)
  // The last invented change takes the value that held before the first recorded one, so the two
  // parts join without a contradiction.
  if (end >= firstChangeAt) Object.assign(pastChanges.at(-1) ?? {}, { value: initialValue })

  const realChanges = changes.map(({ timestamp, value, source }) => ({ timestamp, value, source }))
  const allChanges: Point[] = [...pastChanges, ...realChanges]
  const firstIndex = allChanges.findIndex(({ timestamp }) => Date.parse(timestamp) > start)
  const changesInRange = firstIndex < 0 ? [] : allChanges.slice(firstIndex)
  // An index of -1 means that no change follows the start, so the last one applies. Index 0 would
  // wrongly wrap round to the last change too, which is why `startPoint` checks for it.
  const lastChangeBefore = allChanges.at(firstIndex < 0 ? -1 : firstIndex - 1)
  const startPoint =
    firstIndex === 0 || !lastChangeBefore
      ? { value: initialValue, source: 'device' }
      : lastChangeBefore
  return [
    { ...startPoint, timestamp: new Date(start).toISOString() },
    ...changesInRange.filter(({ timestamp }) => end === now || Date.parse(timestamp) <= end),
  ]
}

/**
 * Hours are decimal and count from local midnight. The changes may be out of order, and the caller
 * sorts them. A key without a routine gives an empty list.
 */
function ordinaryDay(value: SentValue, midnight: number): Point[] {
  const seed = `${value.id}/${midnight}`
  // Shifts an hour by up to half of `spread`, so 0.7 means 21 minutes either way. The routines
  // rely on equal hours getting equal shifts: a light's switching off is calculated from a second
  // call with 6.8.
  const hourNear = (hour: number, spread = 0.7) =>
    hour + (seededRandom(`${seed}/${hour}`) - 0.5) * spread
  const change = (hour: number, next: unknown, source: Source = 'user'): Point => ({
    timestamp: new Date(midnight + hour * HOUR).toISOString(),
    value: next,
    source,
  })
  const [sunrise, sunset] = sunHours(midnight)
  const key = value.valueKey

  if (key === 'occupancy' || key === 'motion_detected') {
    const visits = Array.from({ length: 14 }, (_, index) => 6.4 + index * 1.15)
    return visits.flatMap((hour) => {
      const from = hourNear(hour, 1)
      return [
        change(from, true, 'device'),
        change(from + 0.03 + seededRandom(`${seed}${hour}`) / 8, false, 'device'),
      ]
    })
  }
  if (key === 'on_off' || key === 'unlock') {
    const evening = hourNear(Math.max(sunset, 16.5), 0.5)
    // An unlocking lasts a fiftieth of the time a light is on: in the morning about 65 seconds
    // instead of 54 minutes.
    const durationFactor = key === 'on_off' ? 1 : 0.02
    return [
      change(hourNear(6.8), true),
      change(hourNear(6.8) + 0.9 * durationFactor, false),
      change(evening, true, seededRandom(seed) < 0.5 ? 'automation' : 'user'),
      change(evening + (hourNear(22.8) - evening) * durationFactor, false, 'scene'),
    ]
  }
  // Must come before the general `state` case, which would give read-only sensors the modes of an
  // alarm system.
  if (key === 'state' && value.modeSettable === false) {
    // Without this, smoke, leak and vibration sensors would show three detections on every
    // invented day.
    if (/smoke|leak|vibration/.test(value.deviceId)) return []
    return [hourNear(7.6), hourNear(15), hourNear(18.2)].flatMap((hour) => [
      change(hour, true, 'device'),
      change(hour + 0.05 + seededRandom(`${seed}${hour}`) / 3, false, 'device'),
    ])
  }
  if (key === 'state')
    return [change(hourNear(6.5), 'disarmed'), change(hourNear(23), 'armed_night', 'scene')]
  if (key === 'brightness') {
    return [
      change(hourNear(6.8), 80),
      change(hourNear(sunset), 65, 'automation'),
      change(hourNear(21), 30),
    ]
  }
  if (key === 'color_temp') {
    return [change(hourNear(6.8), 4000, 'automation'), change(hourNear(sunset), 2700, 'automation')]
  }
  if (key === 'color') {
    const shades = ['#ff9a3c', '#8a5cff', '#2fb8a6', '#ffd27f', '#ff5f6d']
    return [change(hourNear(sunset), shades[Math.floor(seededRandom(seed) * shades.length)])]
  }
  if (key === 'position' && /blinds|shutter/.test(value.deviceId)) {
    return [
      change(hourNear(Math.max(sunrise, 7)), 0, 'automation'),
      change(hourNear(sunset), 100, 'automation'),
    ]
  }
  if (/target/.test(key)) {
    return [change(6, 21.5, 'automation'), change(22.5, 18, 'automation')]
  }
  return []
}

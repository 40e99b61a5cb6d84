/*
 * Checks where a chunk of sound is placed on a device's timeline, given when it is due and where
 * the previous chunk ends. The table covers single decisions; the last test feeds each result into
 * the next call, to show that small corrections add up to steady playback.
 */
import { expect, test } from 'vitest'
import { placeChunk, SAMPLE_RATE } from './placeChunk'

const framesPerMs = SAMPLE_RATE / 1000
/**
 * Starting at 1000 ms keeps times before `now` positive.
 */
const now = 1000 * framesPerMs
const soonest = now + 10 * framesPerMs

/**
 * A chunk of 200 ms has to start at `due`, and the previous chunk ends at `end`. `place` is the
 * expected result: start, skipped part and length. All times are in milliseconds from now.
 */
test.each<[string, due: number, end: number | undefined, place: number[] | null]>([
  ['the first chunk is played at its time', 300, undefined, [300, 0, 200]],
  ['a chunk that is much too late is dropped', -150, undefined, null],
  [
    'a chunk that is a little late starts at once, without its first part, and ends in time',
    -50,
    undefined,
    [10, 60, 140],
  ],
  ['a chunk for the next seconds is scheduled', 9000, undefined, [9000, 0, 200]],
  ['a chunk that is too early is dropped', 11_000, undefined, null],
  ['a difference of one millisecond isn’t corrected', 300, 301, [301, 0, 200]],
  ['behind the other rooms, a chunk is played a little faster', 300, 310, [310, 0, 199]],
  ['ahead of the other rooms, a chunk is played a little slower', 300, 280, [280, 0, 201]],
  [
    'so far behind that it sounds like an echo, a chunk skips the difference',
    300,
    350,
    [350, 50, 150],
  ],
  ['if the difference is longer than the chunk, it is dropped', 300, 550, null],
  ['after a jump within the song, a chunk is played at its own time', 1000, 400, [1000, 0, 200]],
  ['if the previous chunk is over, the next one is played at its own time', 300, 5, [300, 0, 200]],
])('%s', (_, due, end, expected) => {
  const schedule = { now, soonest, end: end === undefined ? undefined : now + end * framesPerMs }
  // For example, a chunk due at -50 can start at 10 at the earliest. It skips 60 ms and plays 140,
  // so it still ends at 150. One due at 300 but starting at 310 lasts 199 ms, which cuts the delay
  // from 10 ms to 9.
  const place = placeChunk(now + due * framesPerMs, 200 * framesPerMs, schedule)
  // A dropped chunk stays null; otherwise frames become milliseconds, with the start counted from
  // `now`.
  expect(
    place && [place.start - now, place.skip, place.length].map((frames) => frames / framesPerMs),
  ).toEqual(expected)
})

test('a chunk without a time or without sound is dropped', () => {
  expect(placeChunk(Number.NaN, 200 * framesPerMs, { now, soonest })).toBeNull()
  expect(placeChunk(now + 300 * framesPerMs, 0, { now, soonest })).toBeNull()
})

test('chunks stay in step with a clock that runs too fast, without gaps or overlaps', () => {
  let end: number | undefined
  // Chunks of 200 ms fall due every 199.6 ms. Uncorrected, the 0.4 ms would grow to about 1200 ms
  // over 3000 chunks.
  for (let chunk = 0; chunk < 3000; chunk++) {
    // Ten minutes on a device whose clock is off by 0.2 %, which is more than on any real device.
    const due = Math.round(now + chunk * 200 * framesPerMs * 0.998)
    const place = placeChunk(due, 200 * framesPerMs, {
      now: due - 300 * framesPerMs,
      soonest: due - 290 * framesPerMs,
      end,
    })!
    // The first chunk has no predecessor. Each later one must start on the exact frame where the
    // last ended, even after its length was adjusted.
    if (end !== undefined) expect(place.start).toBe(end)
    expect(Math.abs(place.start - due)).toBeLessThan(5 * framesPerMs)
    end = place.start + place.length
  }
})

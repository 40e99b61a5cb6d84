/*
 * Tests the text and tone helpers with tables of values, and the place picker with a stubbed
 * `fetch`. The picker test goes through one picker step by step, so each step starts from the
 * state that the previous one left.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { diskTone, durationText, gigabytes } from './hub/useSystemInfo'
import { usePlacePicker } from './location/usePlacePicker'
import { parseServers } from './time/useTimeSettings'

afterEach(() => vi.unstubAllGlobals())

// Each row calls the helper while the table is built, so the test itself only compares results. 59
// seconds give `0d 0h 0m` because minutes are rounded down.
it.each([
  [durationText(undefined), ''],
  [durationText(59), '0d 0h 0m'],
  [durationText(2 * 86_400 + 23 * 3600 + 59 * 60 + 59), '2d 23h 59m'],
  [gigabytes(0), ''],
  [gigabytes(1.5 * 1024 ** 3), '1.50 GB'],
  [parseServers(' a.example , ,b.example,').join('|'), 'a.example|b.example'],
  [parseServers('').length, 0],
])('formats "%s"', (text, expected) => {
  expect(text).toBe(expected)
})

it.each([
  [79, 80, 90, 'good'],
  [85, 80, 90, 'warn'],
  [85, 80, 85, 'bad'],
  // A disk is critical if it has reached the critical limit, even if the warning limit is higher.
  [70, 95, 60, 'bad'],
])('shows a disk of %i % with limits of %i and %i as %s', (percent, warning, critical, tone) => {
  const limits = { diskWarningPercent: warning, diskCriticalPercent: critical }
  expect(diskTone(percent, limits)).toBe(tone)
})

it('only looks up an elevation that is missing, and shows the map after that', async () => {
  // Holds the resolver of the latest request, so that the test decides when the response arrives.
  let answer = (_: Response) => {}
  const fetch = vi.fn(() => new Promise<Response>((resolve) => (answer = resolve)))
  vi.stubGlobal('fetch', fetch)
  const picker = usePlacePicker()

  await picker.open({ latitude: 46, longitude: 14, elevation: 300 })
  expect(fetch).not.toHaveBeenCalled()
  expect(picker.view).toEqual({ center: { latitude: 46, longitude: 14 }, zoom: 10 })

  // An elevation of 0 counts as missing, but without coordinates there is nothing to look up.
  await picker.open({ latitude: null, longitude: null, elevation: 0 })
  expect(fetch).not.toHaveBeenCalled()
  expect(picker).toMatchObject({ marker: null, chosenPlace: null, view: { zoom: 2 } })

  // Not awaited yet, because opening only finishes after the response below.
  const begun = picker.open({ latitude: 46, longitude: 14, elevation: 0 })
  await nextTick()
  expect(picker).toMatchObject({ view: null, searching: true })
  answer(Response.json({ results: [{ elevation: 311.7 }] }))
  await begun
  expect(picker).toMatchObject({
    searching: false,
    chosenPlace: { elevation: 312 },
    view: { zoom: 10 },
  })

  // A late response doesn't replace an elevation that the user has typed.
  picker.pick({ latitude: 45.123456789, longitude: 14 })
  // Picked coordinates are rounded to six decimals.
  expect(picker.place.latitude).toBe(45.123457)
  picker.setField('elevation', 20)
  answer(Response.json({ results: [{ elevation: 5 }] }))
  // Lets the promises that handle the late response finish first. Otherwise the check could pass
  // before the response had any chance to replace the 20.
  await new Promise((resolve) => setTimeout(resolve))
  expect(picker.chosenPlace?.elevation).toBe(20)
})

/*
 * Checks the geometry of sun and moon with plain numbers, then the mounted card. `sky` builds the
 * snapshots for both. The card's first snapshot comes from the mocked `apiJson`, later ones from
 * events dispatched as if by the hub.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { dispatchHubEvent } from '@/core/hubEvents'
import { apiJson } from '@/core/transport'
import { litPath, moonProgress, pointAt, sunProgress } from './arc'
import SolarWidget from './SolarWidget.vue'
import type { SolarSnapshot } from './types'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))

// The clock stands at noon because `useSolar` reads `Date.now()` for the sun. `console.error` is
// silenced since a failed request is logged there.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-20T12:00:00Z') })
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => vi.useRealTimers())

const sky = (
  moon: SolarSnapshot['moon']['times'] = {},
  calculatedAt = '2026-03-20T12:00:00Z',
  isDay = true,
): SolarSnapshot => ({
  calculatedAt,
  sun: {
    position: { isDay },
    times: {
      sunrise: '2026-03-20T06:00:00Z',
      solarNoon: '2026-03-20T12:00:00Z',
      sunset: '2026-03-20T18:00:00Z',
    },
  },
  moon: { illumination: { fraction: 0.5, phase: 0.25, phaseName: 'First Quarter' }, times: moon },
})

// The day lasts 12 hours, so noon gives 6 / 12 = 0.5, the top of the arc at y = 200 - 180 = 20.
// Times outside the day stay at its ends.
test.each([
  ['05:00', 0, [20, 200]],
  ['06:00', 0, [20, 200]],
  ['12:00', 0.5, [200, 20]],
  ['18:00', 1, [380, 200]],
  ['23:00', 1, [380, 200]],
])('at %s the progress of the sun is %f', (time, progress, place) => {
  const result = sunProgress(sky(), Date.parse(`2026-03-20T${time}:00Z`))
  expect(result).toBe(progress)
  const { x, y } = pointAt(result)
  expect([x, y].map(Math.round)).toEqual(place)
})

const at = (time: string) => `2026-03-20T${time}:00Z`
// Without `rise` the pass starts at midnight UTC, so 06:00 is halfway to a set at 12:00. A set at
// 05:00 before a rise at 18:00 is taken as 06:00 tomorrow: at 21:00, 3 of 12 hours have passed.
// One minute of 15 hours is raised to 0.02.
test.each([
  ['up', { rise: at('08:00'), set: at('18:00') }, '13:00', 0.5],
  ['not up yet', { rise: at('14:00'), set: at('23:00') }, '12:00', null],
  ['just up', { rise: at('08:00'), set: at('23:00') }, '08:01', 0.02],
  ['up all day', { alwaysUp: true }, '12:00', 0.5],
  ['down all day', { alwaysDown: true }, '12:00', null],
  ['up since yesterday', { set: at('12:00') }, '06:00', 0.5],
  ['up until tomorrow', { rise: at('18:00'), set: at('05:00') }, '21:00', 0.25],
  ['between two passes', { rise: at('18:00'), set: at('05:00') }, '12:00', null],
])('the moon has the right place on its arc when it is %s', (_, times, now, progress) => {
  const result = moonProgress(sky(times, at(now)))
  if (progress === null) expect(result).toBeNull()
  else expect(result).toBeCloseTo(progress, 3)
})

// Phases 0.1 and 0.4 give the same width, 10 * |cos| = 8.09, and differ only in the sweep flag of
// the second arc. At a quarter the width would be 0, so it is kept at 0.01.
test.each([
  [0, 'A 10 10 0 0 1 0 10 A 10.00 10 0 0 0 0 -10'],
  [0.1, 'A 10 10 0 0 1 0 10 A 8.09 10 0 0 0 0 -10'],
  [0.4, 'A 10 10 0 0 1 0 10 A 8.09 10 0 0 1 0 -10'],
  [0.5, 'A 10 10 0 0 0 0 10 A 10.00 10 0 0 0 0 -10'],
  [0.75, 'A 10 10 0 0 0 0 10 A 0.01 10 0 0 0 0 -10'],
  [0.9, 'A 10 10 0 0 0 0 10 A 8.09 10 0 0 1 0 -10'],
])('the lit part of the moon is drawn correctly at phase %f', (phase, arcs) => {
  expect(litPath(phase, 10)).toBe(`M 0 -10 ${arcs} Z`)
})

/**
 * Waits until the mocked request has settled, so a test must set the answer of `apiJson` before it
 * calls this.
 */
async function card() {
  const widget = mount(SolarWidget, { props: { widget: {} as never, config: { title: 'Sky' } } })
  await flushPromises()
  return widget
}

test('by day the sun comes first, and an event from the hub switches the card to night', async () => {
  vi.mocked(apiJson).mockResolvedValueOnce(sky({ alwaysUp: true }))
  const widget = await card()
  expect(widget.text()).toContain('Daylight')
  const heads = () => widget.findAll('th').map((head) => head.text().replace(/\s+/g, ' '))
  expect(heads()).toEqual(['☀️ Sun', 'Moon 50%'])
  expect(widget.findAll('td').map((cell) => cell.text())).toContain('↓ (no set)')

  // `alwaysDown` makes `moonProgress` return null, so no moon is expected on the arc even though
  // it is night.
  dispatchHubEvent('solar:update', sky({ alwaysDown: true }, at('22:00'), false))
  await flushPromises()
  expect(widget.text()).toContain('Nighttime')
  expect(heads()).toEqual(['Moon 50%', '☀️ Sun'])
  expect(widget.find('[data-body=moon]').exists()).toBe(false)
})

test('an error is shown until the hub sends data', async () => {
  vi.mocked(apiJson).mockRejectedValueOnce(new Error('No position is set'))
  const widget = await card()
  expect(widget.text()).toBe('SkyNo position is set')
  dispatchHubEvent('solar:update', sky())
  await flushPromises()
  expect(widget.text()).toContain('Daylight')
})

// A null answer is no error: the snapshot stays null, and `isDay` then falls back to false.
test('without data from the hub, the card shows a night without times', async () => {
  vi.mocked(apiJson).mockResolvedValueOnce(null)
  const text = (await card()).text()
  expect(text).toContain('Nighttime —')
  expect(text).toContain('(no rise)')
})

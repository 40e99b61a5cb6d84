/*
 * Runs the playback of cameras with a fake clock, a replaced `apiJson` and plain objects as video
 * elements. The tests select a camera, let the response arrive with `flushPromises`, move the
 * playhead, and then read the films or the loaded segments. The clock begins an hour after `start`
 * and the playhead at `start` itself, 13:30, which is half an hour into a file. A film's position
 * doesn't advance by itself, so it stays where playback or the test has put it.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { loadRuntimeConfig, setActiveHub } from '@/core/runtimeConfig'
import { apiJson } from '@/core/transport'
import { usePlayback, type Playback } from './usePlayback'

vi.mock('@/core/transport', () => ({ apiJson: vi.fn() }))

const HOUR_MS = 3600_000
const DAY_MS = 24 * HOUR_MS
const start = Date.UTC(2026, 0, 5, 13, 30)

/** Stands in for a video element, because the test environment can't play any. */
class Film {
  address = ''
  currentTime = 0
  playbackRate = 1
  paused = true
  seeking = false
  /**
   * Higher than `HAVE_CURRENT_DATA`, because `keepInStep` leaves a film alone that has no data to
   * go on with.
   */
  readyState = 4
  HAVE_CURRENT_DATA = 2
  set src(address: string) {
    this.address = address
  }
  getAttribute = () => this.address || null
  hasAttribute = () => this.address !== ''
  removeAttribute = () => {
    this.address = ''
  }
  load() {}
  pause() {
    this.paused = true
  }
  async play() {
    this.paused = false
  }
}

/** Responds like a hub whose camera records around the clock, in files of one hour. */
function answer(path: string) {
  const query = new URLSearchParams(path.split('?')[1])
  const id = query.get('cameraIds')!
  // The first full hour from `startDate` on: 01:30 gives 02:00. The 24 files follow one another
  // without a gap.
  const first = Math.ceil(Date.parse(query.get('startDate')!) / HOUR_MS)
  const files = Array.from({ length: 24 }, (_, index) => {
    const from = (first + index) * HOUR_MS
    const [startTime, endTime] = [from, from + HOUR_MS].map((time) => new Date(time).toISOString())
    return { id: `${id} ${startTime}`, startTime, endTime, fileUrl: `/films/${id}/${startTime}` }
  })
  return { [id]: files }
}

let scope: EffectScope
let playback: Playback
let films: Map<string, Film>
/**
 * `splice` also empties the list of calls, so each use counts the requests since the last one.
 */
const asked = () => vi.mocked(apiJson).mock.calls.splice(0).length
const loaded = (id: string) => playback.segments.get(id)?.[0]?.startTime

beforeAll(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  await loadRuntimeConfig()
  setActiveHub('hall.local', 16161)
})
beforeEach(() => {
  vi.useFakeTimers({ now: start + HOUR_MS })
  // The reset drops responses that an earlier test has set, such as the empty one.
  vi.mocked(apiJson)
    .mockReset()
    .mockImplementation(async (path) => answer(path))
  scope = effectScope()
  playback = scope.run(usePlayback)!
  films = new Map([['gate', new Film()]])
  playback.setVideoElements(films as never)
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

test('recordings start with playback or a jump, at the position and speed of the playhead', async () => {
  playback.toggleCamera('gate')
  await flushPromises()
  const gate = films.get('gate')!
  expect([gate.address, asked()]).toEqual(['', 1])

  playback.setSpeed(4)
  playback.setPlaying(true)
  // The file begins at 13:00 and the playhead is at 13:30, hence 1800 seconds.
  expect(gate).toMatchObject({ paused: false, playbackRate: 4, currentTime: 1800 })
  vi.advanceTimersByTime(3000)
  expect(playback.currentTime.getTime()).toBe(start + 12_000)

  // A camera that is added during playback shows its recording only after the next jump.
  playback.toggleCamera('yard')
  const yard = new Film()
  // Playback was given this same map, so it finds the new element at the next jump.
  films.set('yard', yard)
  await flushPromises()
  expect(yard.address).toBe('')
  playback.skip(-300)
  // 1800 seconds at the start, plus 12 played, minus 300 skipped.
  expect(yard).toMatchObject({ paused: false, playbackRate: 4, currentTime: 1512 })

  playback.setPlaying(false)
  vi.advanceTimersByTime(3000)
  expect(playback.currentTime.getTime()).toBe(start + 12_000 - 300_000)
  expect([gate.paused, yard.paused]).toEqual([true, true])
})

test('a recording that had to wait for data gets back in sync', async () => {
  playback.toggleCamera('gate')
  await flushPromises()
  playback.setSpeed(4)
  playback.setPlaying(true)
  const gate = films.get('gate')!
  vi.advanceTimersByTime(2000)
  playback.resyncVideo('gate')
  // Two seconds at speed 4 took the playhead 8 seconds on, while the film stayed at 1800. That is
  // more than the tolerance, which equals the speed, so the film seeks.
  expect(gate.currentTime).toBe(1808)

  gate.currentTime = 1807
  playback.resyncVideo('gate')
  // One second late is within the tolerance of 4, so the film isn't moved but plays at 4 + 1 = 5
  // to catch up.
  expect([gate.currentTime, gate.playbackRate]).toEqual([1807, 5])
  gate.currentTime = 1808
  playback.resyncVideo('gate')
  expect(gate.playbackRate).toBe(4)
})

test('jumping to another day loads its recordings once, and then plays them', async () => {
  playback.toggleCamera('gate')
  playback.setPlaying(true)
  await flushPromises()
  asked()
  const day = new Date(start - 2 * DAY_MS)
  playback.setDate(day)
  playback.seekTo(day)
  expect(playback.currentTime).toEqual(day)
  // The film of the old day has to go at once, although the files of the new day aren't known yet.
  expect(films.get('gate')!.address).toBe('')
  await flushPromises()
  expect(asked()).toBe(1)
  expect(films.get('gate')!.address).toBe(
    'http://hall.local:16161/films/gate/2026-01-03T13:00:00.000Z',
  )
})

test('the timeline shows the recordings of the last jump, even if an older response arrives later', async () => {
  playback.toggleCamera('gate')
  await flushPromises()
  const late: (() => void)[] = []
  vi.mocked(apiJson).mockImplementation(
    (path) => new Promise((resolve) => late.push(() => resolve(answer(path)))),
  )
  playback.seekTo(new Date(start - 5 * DAY_MS))
  playback.seekTo(new Date(start - DAY_MS))
  // The later jump gets its response first. The one for five days ago comes last and must not
  // replace it.
  late.toReversed().forEach((arrive) => arrive())
  await flushPromises()
  expect(loaded('gate')).toBe('2026-01-04T02:00:00.000Z')

  // A late response doesn't bring back a camera that was deselected.
  playback.skip(30)
  playback.toggleCamera('gate')
  // Resolving a promise again has no effect, so only responses requested since the first round
  // count here.
  late.forEach((arrive) => arrive())
  await flushPromises()
  expect(playback.segments.size).toBe(0)
})

test('after a loading error, the timeline keeps its recordings and can be loaded again', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  playback.toggleCamera('gate')
  await flushPromises()
  const before = loaded('gate')
  // Only one request fails. The next one gets the usual answer, so loading again clears the
  // failure.
  vi.mocked(apiJson).mockRejectedValueOnce(new Error('The disk is busy'))
  playback.skip(300)
  await flushPromises()
  expect([...playback.failures.values()]).toEqual(['The disk is busy'])
  expect(loaded('gate')).toBe(before)
  await playback.loadSegmentsIfNeeded()
  expect(playback.failures.size).toBe(0)
})

test('if a response has nothing about a camera, its recordings stay or are an empty list', async () => {
  playback.toggleCamera('gate')
  await flushPromises()
  const before = loaded('gate')
  vi.mocked(apiJson).mockResolvedValue({})
  playback.skip(300)
  await flushPromises()
  expect(loaded('gate')).toBe(before)
  // After a skip of five minutes the old list still fits. Five days away it would show recordings
  // of another time, so an empty list takes its place.
  playback.seekTo(new Date(start - 5 * DAY_MS))
  await flushPromises()
  expect(playback.segments.get('gate')).toEqual([])
})

test("a recording with an unsafe URL isn't played", async () => {
  vi.mocked(apiJson).mockImplementation(async (path) => {
    const files = answer(path).gate!
    return { gate: files.map((file) => ({ ...file, fileUrl: 'javascript:alert(1)' })) }
  })
  playback.toggleCamera('gate')
  await flushPromises()
  playback.setPlaying(true)
  // The files cover the playhead as usual, so only their URL can have kept the film from loading.
  expect(films.get('gate')!.address).toBe('')
})

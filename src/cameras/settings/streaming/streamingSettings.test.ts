import { expect, test } from 'vitest'
import { defaults, numberFields, settingsErrors, estimateStorage } from './streamingSettings'

test.each([
  [{}, []],
  [{ maxBitrate: 550 }, ['maxBitrate']],
  [{ maxViewers: 0, retentionDays: 400 }, ['maxViewers', 'retentionDays']],
  [{ mergeWindow: 45 }, ['mergeWindow']],
  [{ mergeWindow: 45, motionDetectionEnabled: false }, []],
  [{ hlsPlaylistSize: null as unknown as number }, ['hlsPlaylistSize']],
])('with the changes %o, these fields are invalid: %o', (changes, refused) => {
  expect(Object.keys(settingsErrors({ ...defaults, ...changes }))).toEqual(refused)
})

test('viewers, buffer size and storage are calculated from the settings', () => {
  expect(numberFields.maxViewers.note({ ...defaults, maxViewers: 1 })).toBe('Current: 1 viewer')
  expect(numberFields.hlsPlaylistSize.note(defaults)).toBe('Buffer size: 30s')
  expect(estimateStorage(defaults)).toEqual({ hour: 1.68, day: 40.32, retention: 1209.6 })
  expect(estimateStorage({ ...defaults, maxBitrate: 8000 })).toEqual({
    hour: 3.35,
    day: 80.4,
    retention: 2412,
  })
})

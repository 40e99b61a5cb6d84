/*
 * Checks functions behind the room pages with plain values: grouping by area, room templates,
 * floors, and the limits and error texts of picture uploads. The tests share no changing state, so
 * each can run alone.
 */
import { expect, test } from 'vitest'
import { ApiError } from '@/core/transport'
import { normalizeArea, normalizeRoom } from '@/devices/model/normalizers'
import { buildings, presetOf, type BuildingType } from './bulk/roomTemplates'
import { validateImage, uploadErrorText } from './editor/entityImages'
import { floorOf } from './floor'
import { groupRoomsByArea } from './sections'

test('rooms are grouped by area, and those of an inner area are under the outer one', () => {
  // The garden is listed before the ground floor but has the higher sort order, so it must end up
  // second. The parent of `lost` doesn't exist, which makes `lost` an outer area.
  const areas = [
    { id: 'garden', name: 'Garden', sortOrder: 2 },
    { id: 'pool', name: 'Pool', sortOrder: 1, parentAreaId: 'garden' },
    { id: 'ground', name: 'Ground Floor', sortOrder: 1 },
    { id: 'lost', name: 'Lost', sortOrder: 3, parentAreaId: 'deleted' },
  ].map(normalizeArea)
  const rooms = [
    { id: 'poolside', areaId: 'pool', sortOrder: 1 },
    { id: 'lawn', areaId: 'garden', sortOrder: 2 },
    { id: 'hall', areaId: 'ground' },
    { id: 'kitchen', areaId: 'ground' },
    { id: 'shed' },
    { id: 'orphan', areaId: 'deleted' },
  ].map(normalizeRoom)
  const { unassigned, sections } = groupRoomsByArea(rooms, areas)
  expect(unassigned.map(({ id }) => id)).toEqual(['shed', 'orphan'])
  // `poolside` has a lower sort order than `lawn` but follows it, because an outer area's own
  // rooms come first. `lost` keeps its section although it has no rooms.
  expect(sections.map(({ area, rooms: list }) => [area.id, ...list.map(({ id }) => id)])).toEqual([
    ['ground', 'hall', 'kitchen'],
    ['garden', 'lawn', 'poolside'],
    ['lost'],
  ])
})

test('every default room of a building has a template', () => {
  for (const [type, { preset }] of Object.entries(buildings)) {
    expect(presetOf(type as BuildingType)).toHaveLength(preset.split(' ').length)
  }
})

// `Number('')` and `Number(null)` are 0, so without a check both would be read as the ground
// floor.
test.each([
  [0, 0],
  ['2', 2],
  ['', null],
  [null, null],
  [undefined, null],
])('a floor that is stored as %j is read as %j', (floorNumber, floor) => {
  expect(floorOf({ floorNumber: floorNumber as number })).toBe(floor)
})

/**
 * The limit itself is still allowed: 52,428,800 bytes pass, one more is refused.
 */
const LIMIT = 50 * 1024 ** 2
test.each([
  ['image/png', LIMIT, null],
  ['image/webp', LIMIT + 1, 'File size must be less than 50MB.'],
  ['image/gif', 1, 'Invalid file type. Only JPEG, PNG, and WebP are allowed.'],
])('the refusal of a picture of type %s with %i bytes is %j', (type, size, refusal) => {
  expect(validateImage({ type, size })).toBe(refusal)
})

// The hub's own `error` text is shown if there is one. An answer without a JSON object is reported
// according to its status.
test.each([
  [new ApiError('The disk is full', 507, { error: 'The disk is full' }), 'The disk is full'],
  [new ApiError('API error: 500', 500, {}), 'Upload failed'],
  [new ApiError('Received HTML', 502), 'Upload failed with status 502'],
  [new ApiError('Invalid JSON', 502, 'Bad gateway'), 'Upload failed with status 502'],
  [new ApiError('Received HTML', 200), 'Invalid response from server'],
  [new TypeError('Failed to fetch'), 'Upload failed'],
])('an upload that failed with "%s" shows "%s"', (error, text) => {
  expect(uploadErrorText(error)).toBe(text)
})

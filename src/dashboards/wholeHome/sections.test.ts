/*
 * Checks which groups rooms and devices end up in, and the order of the groups and of their
 * members. Both tests share the areas and rooms below, whose ids lead from a device to its room
 * and on to an area.
 */
import { expect, test } from 'vitest'
import type { Area, Device, Room } from '@/devices/model/types'
import { areaFinder, areaSections, typeSections } from './sections'

const areas = [
  { id: 'top', areaName: 'Top', sortOrder: 2 },
  { id: 'ground', areaName: 'Ground', sortOrder: 1 },
  { id: 'empty', areaName: 'Empty', sortOrder: 0 },
] as Area[]
/**
 * No area has the id `gone`, so its rooms form a group without an area.
 */
const rooms = [
  { id: 'lost', areaId: 'gone' },
  { id: 'loft', areaId: 'top' },
  { id: 'hall', areaId: 'ground' },
  { id: 'shed' },
  { id: 'cellar', areaId: 'gone' },
] as Room[]

test('rooms are grouped by area, and those without a known area come last', () => {
  const groupedRooms = areaSections(areas, rooms).map(({ area, rooms: list }) => [
    area?.areaName,
    ...list.map(({ id }) => id),
  ])
  // `shed` precedes `lost` because the group for rooms without an `areaId` is created before the
  // rooms are read, and the stable sort keeps that order.
  expect(groupedRooms).toEqual([
    ['Ground', 'hall'],
    ['Top', 'loft'],
    [undefined, 'shed'],
    [undefined, 'lost', 'cellar'],
  ])
})

test('devices are grouped by type, and sorted by area within each type', () => {
  const device = (id: string, deviceType?: string, roomId?: string) =>
    ({ id, deviceType, roomId }) as Device
  const devices = [
    device('fan', 'fan'),
    device('somewhere', 'light'),
    device('loft lamp', 'Light', 'loft'),
    device('hall lamp', 'light', 'hall'),
    device('door camera', 'camera'),
    device('old camera', 'Camera'),
    device('thing'),
    device('outlet', 'outlet'),
  ]
  const groupedDevices = typeSections(devices, areaFinder(areas, rooms)).map(
    ({ label, devices: list }) => [label, ...list.map(({ id }) => id)],
  )
  // Groups follow the lowercased type, not the label, so three of them share `deviceTypeOther`.
  expect(groupedDevices).toEqual([
    ['deviceTypeLights', 'hall lamp', 'loft lamp', 'somewhere'],
    ['deviceTypeSensors', 'old camera'],
    ['deviceTypeOther', 'fan'],
    ['deviceTypeOther', 'thing'],
    ['deviceTypeOther', 'outlet'],
  ])
})

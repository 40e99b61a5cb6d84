// @vitest-environment node
import { expect, test } from 'vitest'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { refreshRoomCovers } from './refreshRoomCovers'

runHub()

test('a changed cover is updated, a removed one disappears, and one that the list leaves out stays', async () => {
  await signIn()
  const entities = useEntitiesStore()
  await entities.initialize()
  // `null` removes a cover, while `undefined` means that the hub said nothing about it.
  const covers = { kitchen: '/new.jpg', hall: null, studio: undefined }
  const rooms = Object.entries(covers).map(([id, coverImageUrl]) => ({ id, coverImageUrl }))
  const oldCover = entities.getRoom('studio')!.coverImageUrl
  // Without a cover at the start, the last comparison would prove nothing.
  expect(oldCover).toBeTruthy()
  // Status 200 makes this a successful answer with the given rooms, not a failure.
  hub.faults.fail('GET /rooms', 200, rooms)
  await refreshRoomCovers()
  const newCovers = Object.keys(covers).map((id) => entities.getRoom(id)!.coverImageUrl)
  expect(newCovers).toEqual(['/new.jpg', null, oldCover])
})

// @vitest-environment node
import { expect, test } from 'vitest'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { hub, runHub, signIn } from '../../tests/storeHub'
import { newPlaceCreator } from './newPlaceCreator'

runHub()

test('if the first response gets lost, a second attempt renames the new room instead of creating another one', async () => {
  await signIn()
  await useEntitiesStore().initialize()
  const roomsNamed = (name: string) => hub.home.rooms.filter(({ roomName }) => roomName === name)
  const add = newPlaceCreator('rooms')
  // The hub still carries out this request and only its answer gets lost, so there are two
  // kitchens before the second attempt.
  hub.faults.lose('POST /rooms')
  // The home already has a kitchen. If it were mistaken for the new room, the second attempt would
  // rename it to "Cellar".
  await expect(add({ roomName: 'Kitchen' })).rejects.toThrow()
  await add({ roomName: 'Cellar' })
  // A second POST would leave two kitchens here: the home's own and the one from the first
  // attempt.
  expect([roomsNamed('Kitchen').length, roomsNamed('Cellar').length]).toEqual([1, 1])

  const addArea = newPlaceCreator('areas')
  // After a refusal with 503, the retry must still end with exactly one barn.
  hub.faults.fail('POST /areas', 503)
  await expect(addArea({ areaName: 'Barn' })).rejects.toThrow()
  await addArea({ areaName: 'Barn' })
  expect(hub.home.areas.filter(({ areaName }) => areaName === 'Barn')).toHaveLength(1)
})

test('an existing room of the same name is not changed by an attempt to create it before the list of rooms is loaded', async () => {
  await signIn()
  const kitchen = hub.home.rooms.find(({ roomName }) => roomName === 'Kitchen')!
  // The copy is needed because `kitchen` is the hub's own record: an update in place would change
  // both sides of the comparison.
  const kitchenBefore = { ...kitchen }
  const add = newPlaceCreator<{ roomName: string; areaId: string | null }>('rooms')
  hub.faults.fail('POST /rooms', 503)
  await expect(add({ roomName: 'Kitchen', areaId: null })).rejects.toThrow()
  await useEntitiesStore().initialize()
  // If the old kitchen were taken for the first attempt's room, it would be sent `areaId: null`
  // here.
  await add({ roomName: 'Kitchen', areaId: null })
  expect(kitchen).toEqual(kitchenBefore)
})

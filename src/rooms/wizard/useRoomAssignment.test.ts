// @vitest-environment node
import { expect, test } from 'vitest'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import { useRoomAssignment } from './useRoomAssignment'

runHub()

test('only the device that was added here is put into the room, not those that others add meanwhile', async () => {
  await signIn()
  await useEntitiesStore().initialize()
  const putInRoom = useRoomAssignment('matter', 'hall')
  const add = (id: string, deviceName: string) => {
    const device = {
      ...hub.home.devices[0]!,
      id,
      deviceName,
      integrationId: 'matter',
      roomId: null,
    }
    hub.home.devices.push(device)
  }
  const roomOf = (id: string) => hub.home.devices.find((device) => device.id === id)!.roomId

  add('theirs', 'Their Plug')
  add('ours', 'Plug')
  await putInRoom(['Plug'])
  expect([roomOf('ours'), roomOf('theirs')]).toEqual(['hall', null])

  // If two new devices have the same name, it is unknown which of them was added here, so neither
  // is put into the room.
  for (const id of ['one', 'other']) add(id, 'Lamp')
  await putInRoom(['Lamp'])
  expect([roomOf('one'), roomOf('other')]).toEqual([null, null])
})

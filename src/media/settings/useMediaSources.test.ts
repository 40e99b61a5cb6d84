// @vitest-environment node
import { expect, test } from 'vitest'
import { hub, runHub, signIn } from '../../../tests/storeHub'
import type { DiscoveredMediaDevice } from './types'
import { useMediaPlayersStore } from '../useMediaPlayersStore'
import { playerFrom, useMediaSources } from './useMediaSources'

runHub()

/**
 * Each pair holds a device as discovery reports it and the fields expected in the player. The
 * first device has no `type` and becomes a renderer. The third has a `host`, which outweighs its
 * `type` of 'server' and makes it a chromecast.
 */
const cases: [DiscoveredMediaDevice, object][] = [
  [
    { udn: 'u1', name: 'Speaker', hostname: 'a.local', port: 80, modelName: 'S1' },
    { playerType: 'dlna_renderer', hostname: 'a.local', uuid: 'u1', modelName: 'S1' },
  ],
  [
    { udn: 'u2', name: 'Archive', hostname: 'b.local', type: 'server' },
    { playerType: 'dlna_server', uuid: 'u2' },
  ],
  [
    { id: 'c3', name: 'Screen', host: 'c.local', type: 'server', model: 'P43' },
    { playerType: 'chromecast', hostname: 'c.local', uuid: 'c3', modelName: 'P43' },
  ],
]
test.each(cases)('%o is converted into a player', (device, player) => {
  expect(playerFrom(device)).toMatchObject({ playerName: device.name, ...player })
})

test('a player is not added twice if the first response got lost', async () => {
  await signIn()
  const players = useMediaPlayersStore()
  await players.initialize()
  const { id } = hub.home.integrations.find(
    ({ integrationType }) => integrationType === 'media_player',
  )!
  const sources = useMediaSources(id, false)
  await sources.discover()
  const [device] = sources.foundDevices
  // The first `add` rejects because its response is lost, so the caller can't tell whether the
  // player was created.
  hub.faults.lose(`POST /integrations/${id}/media-players`)
  await expect(sources.add(device!)).rejects.toThrow()
  // The retry must end with one player of that name, which relies on `isSame` matching name and
  // hostname.
  await sources.add(device!)
  expect(players.players.filter(({ playerName }) => playerName === device!.name)).toHaveLength(1)
  expect(sources.foundDevices).not.toContainEqual(device)
})

import { expect, test } from 'vitest'
import type { DiscoveredMediaDevice } from './types'
import { playerFrom } from './useMediaSources'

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
test.each(cases)('%o becomes a player', (device, player) => {
  expect(playerFrom(device)).toMatchObject({ playerName: device.name, ...player })
})

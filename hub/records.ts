import { randomUUID } from 'node:crypto'
import type { Hub } from './hub'
import { allow, bodyOf, find, textOf } from './http'

interface HomeRecord {
  id: string
  createdAt: string
  updatedAt: string
}

/** Rooms, areas, scenes and integrations: lists, single records and the basic writes. */
export function records({ api, home, emit }: Hub) {
  serve('room', 'rooms', 'roomName', (room) => ({
    ...room,
    deviceCount: home.devices.filter(({ roomId }) => roomId === room.id).length,
  }))
  serve('area', 'areas', 'areaName')
  serve('scene', 'scenes', 'sceneName')
  serve('integration', 'integrations', 'integrationName')

  function serve(
    kind: string,
    name: 'rooms' | 'areas' | 'scenes' | 'integrations',
    nameField: string,
    told: (record: HomeRecord) => object = (record) => record,
  ) {
    const list = home[name] as HomeRecord[]
    const title = kind[0]!.toUpperCase() + kind.slice(1)

    api.get(`/${name}`, (call) => call.json(list.map(told)))
    api.get(`/${name}/:id`, (call) => call.json(told(find(list, call.req.param('id'), title))))

    api.post(`/${name}`, async (call) => {
      allow(call, 'installer')
      const body = await bodyOf(call)
      textOf(body, nameField)
      const now = new Date().toISOString()
      const record = {
        sortOrder: list.length + 1,
        ...body,
        id: randomUUID(),
        createdAt: now,
        updatedAt: now,
      }
      list.push(record)
      emit(`${kind}:created`, told(record))
      return call.json(told(record), 201)
    })

    api.put(`/${name}/:id`, async (call) => {
      allow(call, 'installer')
      const record = find(list, call.req.param('id'), title)
      const changes = await bodyOf(call)
      delete changes.id
      if (nameField in changes) textOf(changes, nameField)
      Object.assign(record, changes, { updatedAt: new Date().toISOString() })
      emit(`${kind}:updated`, told(record))
      return call.json(told(record))
    })

    api.delete(`/${name}/:id`, (call) => {
      allow(call, 'installer')
      const record = find(list, call.req.param('id'), title)
      list.splice(list.indexOf(record), 1)
      emit(`${kind}:deleted`, { id: record.id })
      return call.json({ success: true })
    })
  }
}

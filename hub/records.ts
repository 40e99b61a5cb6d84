/*
 * Registers the same routes for several lists of the home through one function, `addRoutes`. A
 * write changes the list in memory, then sends an event, then answers. `toResponse` shapes a
 * record for its reader, both in answers and in events.
 */
import { randomUUID } from 'node:crypto'
import type { User } from '@/core/user'
import type { Hub } from './hub'
import { allow, bodyOf, find, textOf } from './http'
import { integrationFor } from './integrations/integrationFor'

interface HomeRecord {
  id: string
  createdAt: string
  updatedAt: string
}

/**
 * Rooms, areas, scenes and integrations: lists, single records, and how to create, change and
 * delete them.
 */
export function records({ api, home, emit, emitPerUser }: Hub) {
  // Counted anew for each response, so it follows devices that move between rooms.
  addRoutes('room', 'rooms', 'roomName', (room) => ({
    ...room,
    deviceCount: home.devices.filter(({ roomId }) => roomId === room.id).length,
  }))
  addRoutes('area', 'areas', 'areaName')
  addRoutes('scene', 'scenes', 'sceneName')
  addRoutes('integration', 'integrations', 'integrationName', integrationFor)

  function addRoutes(
    kind: string,
    name: 'rooms' | 'areas' | 'scenes' | 'integrations',
    nameField: string,
    toResponse: (record: HomeRecord, user: User | null) => object = (record) => record,
  ) {
    // This is the home's own array, not a copy, so it must be changed in place.
    const list = home[name] as HomeRecord[]
    const title = kind[0]!.toUpperCase() + kind.slice(1)

    api.get(`/${name}`, (call) =>
      call.json(list.map((record) => toResponse(record, call.get('user')))),
    )
    api.get(`/${name}/:id`, (call) =>
      call.json(toResponse(find(list, call.req.param('id'), title), call.get('user'))),
    )

    api.post(`/${name}`, async (call) => {
      const user = allow(call, 'installer')
      const body = await bodyOf(call)
      // Called only for its check; the result isn't needed.
      textOf(body, nameField)
      const now = new Date().toISOString()
      // The order matters: a body may replace `sortOrder`, but not the id or the timestamps that
      // follow it.
      const record = {
        sortOrder: list.length + 1,
        ...body,
        id: randomUUID(),
        createdAt: now,
        updatedAt: now,
      }
      list.push(record)
      // Sent per user because the response can depend on who receives it.
      emitPerUser(`${kind}:created`, (receiver) => toResponse(record, receiver))
      return call.json(toResponse(record, user), 201)
    })

    api.put(`/${name}/:id`, async (call) => {
      const user = allow(call, 'installer')
      const record = find(list, call.req.param('id'), title)
      const changes = await bodyOf(call)
      // The id in the path decides; a different one in the body would change the record's
      // identity.
      delete changes.id
      if (nameField in changes) textOf(changes, nameField)
      Object.assign(record, changes, { updatedAt: new Date().toISOString() })
      emitPerUser(`${kind}:updated`, (receiver) => toResponse(record, receiver))
      return call.json(toResponse(record, user))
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

/*
 * Registers one route for each kind of record, which sets its position and emits the changed
 * record.
 */
import type { Hub } from './hub'
import { allow, bodyOf, find, numberIn } from './http'

/** Stores the order in which users arrange devices, rooms and areas. */
export function order({ api, home, emit }: Hub) {
  // These are the home's own arrays, so a change to a found record changes the home.
  const lists = { devices: home.devices, rooms: home.rooms, areas: home.areas }
  const kinds = { devices: 'device', rooms: 'room', areas: 'area' }

  for (const name of ['devices', 'rooms', 'areas'] as const) {
    api.patch(`/${name}/:id/sort-order`, async (call) => {
      allow(call, 'installer')
      const record = find<{ id: string }>(lists[name], call.req.param('id'), kinds[name])
      // `Infinity` leaves the position without an upper limit.
      const sortOrder = numberIn(await bodyOf(call), 'sortOrder', 0, Infinity)
      Object.assign(record, { sortOrder, updatedAt: new Date().toISOString() })
      emit(`${kinds[name]}:updated`, record)
      return call.json({ success: true })
    })
  }
}

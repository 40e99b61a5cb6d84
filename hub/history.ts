import type { Hub } from './hub'
import { HubError } from './http'
import { historyOf } from './home/valueHistory'

const DAY = 24 * 3_600_000
/**
 * The client's clock can be slightly wrong. So a time range that ends less than a minute ago is
 * treated as if it ended now, and its last point is the current value.
 */
const NOW_TOLERANCE_MS = 60_000

export function history({ api, home }: Hub) {
  api.get('/values/:valueId/history', (call) => {
    const id = call.req.param('valueId')
    const device = home.devices.find(({ values }) => values.some((value) => value.id === id))
    const value = device?.values.find((item) => item.id === id)
    if (!device || !value) throw new HubError(404, 'Value not found')
    const now = Date.now()
    const time = (name: string, fallback: number) => {
      const text = call.req.query(name)
      const moment = text ? Date.parse(text) : fallback
      if (Number.isNaN(moment)) throw new HubError(400, `${name} is not a time`)
      return moment
    }
    const end = Math.min(now, time('end', now))
    const start = Math.max(now - 365 * DAY, time('start', end - DAY))
    const changes = home.changes.get(value.id) ?? []
    return call.json(
      historyOf(value, changes, start, end, now - end < NOW_TOLERANCE_MS ? end : now),
    )
  })
}

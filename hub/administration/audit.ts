/*
 * Keeps the audit log of the home and serves it together with sample system logs. Other modules
 * call `addAuditEntry` after or during a change, which puts the entry at the front of
 * `home.auditLog`. The routes rely on that order: they cut the list from the front and so return
 * the newest entries. The system log lines are generated once, when the routes are registered.
 */
import { randomUUID } from 'node:crypto'
import type { AuditLogEntry, SystemLogEntry } from '@/settings/logs/logs'
import type { Home } from '../home/home'
import { allow, type RequestContext } from '../http'
import type { Hub } from '../hub'

const MAX_ENTRIES = 500
const MINUTE = 60_000

interface Entry extends AuditLogEntry {
  /**
   * Used to pick out a user's own entries. `toResponse` removes it before an entry leaves the hub.
   */
  userId?: string
}

/**
 * Adds an entry to the audit log. Administrators can read all entries, other users only their own.
 */
export function addAuditEntry(
  home: Home,
  call: RequestContext,
  action: string,
  description: string,
) {
  const user = call.get('user')
  home.auditLog.unshift({
    id: randomUUID(),
    action,
    description,
    userId: user?.id,
    userName: user?.name,
    createdAt: new Date().toISOString(),
  })
  // Drops the oldest entries from the end: with 501 entries the length becomes 500. `Math.min`
  // matters for short lists, because setting the length of a list of 20 to 500 would add 480 empty
  // slots.
  home.auditLog.length = Math.min(home.auditLog.length, MAX_ENTRIES)
}

export function logs({ api, home }: Hub) {
  const toResponse = ({ userId: _, ...entry }: Entry): AuditLogEntry => entry
  // A missing limit gives NaN and `0` gives 0, so both fall back to 100.
  const limitOf = (call: RequestContext) => Number(call.req.query('limit')) || 100

  api.get('/audit-log', (call) => {
    allow(call)
    return call.json({ entries: home.auditLog.slice(0, limitOf(call)).map(toResponse) })
  })
  api.get('/audit-log/me', (call) => {
    // Filters before the limit is applied, so that a limit of 20 means 20 of the user's own
    // entries, not those among the latest 20.
    const ownEntries = home.auditLog.filter(({ userId }) => userId === call.get('user')?.id)
    return call.json({ entries: ownEntries.slice(0, limitOf(call)).map(toResponse) })
  })

  const logLines = sampleLogLines()
  api.get('/system/logs', (call) => {
    allow(call)
    return call.json({ entries: logLines.slice(0, limitOf(call)) })
  })
}

/** Sample entries from the time before this hub was started. */
export const sampleAuditLog = (): Entry[] =>
  (
    [
      ['anna', 'Anna Novak', 'scene_updated', 'Changed the scene “Good Night”', 42],
      ['jonas', 'Jonas Novak', 'user_login', 'Signed in on a phone', 95],
      ['anna', 'Anna Novak', 'device_created', 'Added the device “Path Lights”', 26 * 60],
      ['ana-maria', 'Ana-Maria Kos', 'scene_triggered', 'Ran the scene “Movie Night”', 31 * 60],
      ['anna', 'Anna Novak', 'room_deleted', 'Deleted the room “Storage”', 9 * 24 * 60],
      ['anna', 'Anna Novak', 'user_created', 'Added Milena Horvat', 60 * 24 * 60],
    ] as const
  ).map(([userId, userName, action, description, minutes], index) => ({
    id: `action-${index}`,
    userId,
    userName,
    action,
    description,
    createdAt: new Date(Date.now() - minutes * MINUTE).toISOString(),
  }))

function sampleLogLines(): SystemLogEntry[] {
  const lines = [
    ['info', 'http', 'GET /api/devices 200 in 12 ms'],
    ['info', 'knx', 'Telegram 1/1/4 from 1.1.23: on'],
    ['debug', 'scheduler', 'Next run of “Lawn at dawn” in 6 h 12 min'],
    ['warn', 'zigbee', 'Hallway Motion did not answer within 10 s, trying again'],
    ['info', 'automation', 'Motion Light switched Hall Light on'],
    ['error', 'media', 'Kitchen Speaker: connection refused (192.168.1.61:8009)'],
    ['info', 'backup', 'Daily backup written, 3.1 MB'],
  ]
  // Steps of 5 through 7 lines visit them in the order 0, 5, 3, 1, 6, 4, 2 and then repeat, which
  // mixes the levels. Entries are 7 minutes apart with the newest first, so the last one is 973
  // minutes old.
  return Array.from({ length: 140 }, (_, index) => {
    const [level = 'info', service = '', message = ''] = lines[(index * 5) % lines.length]!
    const timestamp = new Date(Date.now() - index * 7 * MINUTE).toISOString()
    return { id: `line-${index}`, level, service, message, timestamp }
  })
}

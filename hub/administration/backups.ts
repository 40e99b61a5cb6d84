import { randomUUID } from 'node:crypto'
import type { EnergyConfig } from '@/services/energy/types'
import type { BackupCheck, BackupFile } from '@/settings/backup/backups'
import type { Account, Home } from '../home/home'
import { allow, bodyOf, HubError, type RequestContext } from '../http'
import type { Hub } from '../hub'
import { addAuditEntry } from './audit'

/** The lists of `home` that a backup contains. */
const parts = [
  'users',
  'areas',
  'rooms',
  'devices',
  'scenes',
  'integrations',
  'cameras',
  'automations',
  'dashboards',
  'routines',
  'securityZones',
  'irrigationZones',
  'poolZones',
  'energySources',
  'energyTariffs',
  'energySchedules',
] as const

interface Backup {
  format: 'home-backup'
  version: string
  timestamp: string
  name: string
  home: Record<(typeof parts)[number], unknown[]>
  energyConfig: Omit<EnergyConfig, 'priceApiKey'>
}

const SCHEMA_VERSION = 4
const schemaOf = (version: string) => Number(version.split('.')[0])

/** Creates, checks and restores backups, and resets the home to factory settings. */
export function backups({ api, home, restart }: Hub) {
  const files = new Map<string, { created: string; content: string }>()

  api.get('/system/backups', (call) => {
    allow(call)
    const list = [...files].map(([filename, { created, content }]): BackupFile => ({
      filename,
      created,
      size: Buffer.byteLength(content),
    }))
    return call.json(list.reverse())
  })
  api.post('/system/backup', (call) => {
    allow(call)
    const created = new Date().toISOString()
    const filename = `${home.hubId}_${created.replace(/[:.]/g, '-')}.yavo_backup`
    files.set(filename, { created, content: JSON.stringify(backupOf(home, created)) })
    addAuditEntry(home, call, 'backup_created', `Made the backup ${filename}`)
    return call.json({ filename }, 201)
  })
  api.get('/system/backup/:filename/download', (call) =>
    call.body(fileOf(call).content, 200, { 'Content-Type': 'application/octet-stream' }),
  )
  api.delete('/system/backup/:filename', (call) => {
    fileOf(call)
    files.delete(call.req.param('filename'))
    return call.json({ success: true })
  })

  api.post('/system/backup/validate', async (call) => {
    const { version, timestamp, home: savedHome } = await uploadedBackup(call)
    const warnings = ['Passwords are not part of a backup: people keep those they have now']
    if (savedHome.cameras.length > 0) warnings.push('Recordings are not part of a backup')
    const check: BackupCheck = {
      warnings,
      metadata: { version, timestamp },
      compatible: schemaOf(version) === SCHEMA_VERSION,
    }
    return call.json(check)
  })
  api.post('/system/restore', async (call) => {
    const { name, home: savedHome, energyConfig } = await uploadedBackup(call)
    const passwords = new Map(home.users.map(({ id, password }) => [id, password]))
    home.name = name
    for (const part of parts) replaceEntries(home[part], savedHome[part])
    Object.assign(home.energyConfig, energyConfig)
    // A zone that was running when the backup was made has no timer that would stop it now.
    for (const { runtime } of [...home.irrigationZones, ...home.poolZones])
      if (runtime) Object.assign(runtime, { running: false, startedAt: null })
    // Backups contain no passwords, so users keep their current ones. A user who was deleted after
    // the backup was made gets a random password. So nobody can sign in as this user until an
    // administrator sets a new password.
    for (const user of home.users) user.password = passwords.get(user.id) ?? randomUUID()
    addAuditEntry(home, call, 'backup_restored', 'Restored the home from a backup')
    restart()
    return call.json({ success: true })
  })

  api.post('/system/reset/factory', async (call) => {
    const admin = allow(call)
    if ((await bodyOf(call)).confirmation !== 'DELETE') {
      throw new HubError(400, 'confirmation must be DELETE')
    }
    for (const part of parts) {
      replaceEntries(
        home[part],
        part === 'users' ? home.users.filter(({ id }) => id === admin.id) : [],
      )
    }
    home.name = 'ZediRaro'
    files.clear()
    restart()
    return call.json({ success: true })
  })

  function fileOf(call: RequestContext) {
    allow(call)
    const file = files.get(call.req.param('filename') ?? '')
    if (!file) throw new HubError(404, 'Backup not found')
    return file
  }
}

function backupOf(home: Home, timestamp: string): Backup {
  const { priceApiKey: _, ...energyConfig } = home.energyConfig
  return {
    format: 'home-backup',
    version: home.version,
    timestamp,
    name: home.name,
    home: {
      ...(Object.fromEntries(parts.map((part) => [part, home[part]])) as Backup['home']),
      users: home.users.map(({ password: _, ...user }): Omit<Account, 'password'> => user),
    },
    energyConfig,
  }
}

/** Replaces the entries but keeps the array itself, because other files hold references to it. */
function replaceEntries(list: unknown[], newEntries: unknown[]) {
  list.splice(0, list.length, ...newEntries)
}

async function uploadedBackup(call: RequestContext): Promise<Backup> {
  allow(call)
  const { backup } = await call.req.parseBody()
  if (!(backup instanceof File)) throw new HubError(400, 'backup is required')
  try {
    const content = JSON.parse(await backup.text()) as Backup
    if (
      content.format === 'home-backup' &&
      parts.every((part) => Array.isArray(content.home[part]))
    ) {
      return content
    }
  } catch {
    // The file isn't JSON, so it is refused like any other file that isn't a backup.
  }
  throw new HubError(422, 'This is not a backup of a home')
}

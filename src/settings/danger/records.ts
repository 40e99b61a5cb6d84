import { apiPath } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { parseRecords } from '@/core/parseRecords'
import { sameSession } from '@/core/session'
import { apiDelete, apiJson } from '@/core/transport'
import type { MessageKey } from '@/locales'
import { reasonOf } from '@/ui/useActions'

export interface RecordKind {
  /** The name of this kind in the hub's paths. */
  kind: 'rooms' | 'devices' | 'integrations' | 'scenes'
  title: MessageKey
  description: MessageKey
  question: string
  nounPlural: string
  nameKey: string
  successText: string
}

export const recordKinds: RecordKind[] = [
  {
    kind: 'rooms',
    title: 'views.settingsDangerZone.deleteAllRooms',
    description: 'views.settingsDangerZone.deleteAllRoomsDesc',
    question: 'Delete All Rooms?',
    nounPlural: 'room(s)',
    nameKey: 'roomName',
    successText: 'All rooms deleted',
  },
  {
    kind: 'devices',
    title: 'views.settingsDangerZone.deleteAllDevices',
    description: 'views.settingsDangerZone.deleteAllDevicesDesc',
    question: 'Delete All Devices?',
    nounPlural: 'device(s)',
    nameKey: 'deviceName',
    successText: 'All devices deleted',
  },
  {
    kind: 'integrations',
    title: 'views.settingsDangerZone.deleteAllIntegrations',
    description: 'views.settingsDangerZone.deleteAllIntegrationsDesc',
    question: 'Delete All Integrations?',
    nounPlural: 'integration(s)',
    nameKey: 'integrationName',
    successText: 'All integrations deleted',
  },
  {
    kind: 'scenes',
    title: 'views.settingsDangerZone.deleteAllScenes',
    description: 'views.settingsDangerZone.deleteAllScenesDesc',
    question: 'Delete All Scenes?',
    nounPlural: 'scene(s)',
    nameKey: 'sceneName',
    successText: 'All scenes deleted',
  },
]

/**
 * Browsers only send six requests to a server at a time. Leave some of them for the rest of the
 * app.
 */
const CONCURRENT_REQUESTS = 4

interface AnyRecord {
  id: string
  [key: string]: unknown
}

export const listRecords = async (kind: RecordKind['kind']) =>
  parseRecords<AnyRecord>((await apiJson(`/${kind}`)) ?? [], 'id')

export interface Refusal {
  name: string
  reason: string
}

/** Deletes all records of a kind. Returns those that the hub has refused to delete. */
export async function deleteRecords({ kind, nameKey }: RecordKind): Promise<Refusal[]> {
  const isSameSession = sameSession()
  const records = await listRecords(kind)
  const reasons = new Map<AnyRecord, string>()
  await eachLimited(records, CONCURRENT_REQUESTS, async (record) => {
    if (!isSameSession()) throw new Error('You have signed out in the meantime')
    try {
      await apiDelete(apiPath`/${kind}/${record.id}`, { slow: true })
    } catch (error) {
      reasons.set(record, reasonOf(error))
    }
  })
  return records
    .filter((record) => reasons.has(record))
    .map((record) => ({
      name: String(record[nameKey] ?? record.id),
      reason: reasons.get(record)!,
    }))
}

/**
 * Lists each reason only once, with the names of all records that it applies to, because a home can
 * have hundreds of devices.
 */
export function refusalText(refusals: Refusal[]): string {
  const names = new Map<string, string[]>()
  for (const { name, reason } of refusals) names.set(reason, [...(names.get(reason) ?? []), name])
  return [...names]
    .map(([reason, recordNames]) => `${reason}: ${recordNames.join(', ')}`)
    .join('\n')
}

import { apiPath } from '@/core/apiPath'
import { eachLimited } from '@/core/async'
import { hubList } from '@/core/hubList'
import { apiJson } from '@/core/transport'
import type { MessageKey } from '@/locales'
import { reasonOf } from '../frame/useSettingsActions'

export interface RecordKind {
  /** As in the hub's paths. */
  kind: 'rooms' | 'devices' | 'integrations' | 'scenes'
  title: MessageKey
  description: MessageKey
  question: string
  one: string
  nameKey: string
  done: string
}

export const recordKinds: RecordKind[] = [
  {
    kind: 'rooms',
    title: 'views.settingsDangerZone.deleteAllRooms',
    description: 'views.settingsDangerZone.deleteAllRoomsDesc',
    question: 'Delete All Rooms?',
    one: 'room(s)',
    nameKey: 'roomName',
    done: 'All rooms deleted',
  },
  {
    kind: 'devices',
    title: 'views.settingsDangerZone.deleteAllDevices',
    description: 'views.settingsDangerZone.deleteAllDevicesDesc',
    question: 'Delete All Devices?',
    one: 'device(s)',
    nameKey: 'deviceName',
    done: 'All devices deleted',
  },
  {
    kind: 'integrations',
    title: 'views.settingsDangerZone.deleteAllIntegrations',
    description: 'views.settingsDangerZone.deleteAllIntegrationsDesc',
    question: 'Delete All Integrations?',
    one: 'integration(s)',
    nameKey: 'integrationName',
    done: 'All integrations deleted',
  },
  {
    kind: 'scenes',
    title: 'views.settingsDangerZone.deleteAllScenes',
    description: 'views.settingsDangerZone.deleteAllScenesDesc',
    question: 'Delete All Scenes?',
    one: 'scene(s)',
    nameKey: 'sceneName',
    done: 'All scenes deleted',
  },
]

interface AnyRecord {
  id: string
  [key: string]: unknown
}

export const listRecords = async ({ kind }: RecordKind) =>
  hubList<AnyRecord>((await apiJson(`/${kind}`)) ?? [], 'id')

/** A few at a time: a home has hundreds. */
const AT_ONCE = 4

/** Deletes every record of a kind that there is now. Answers what the hub refused, and why. */
export async function deleteRecords(kind: RecordKind): Promise<string[]> {
  const refused: string[] = []
  await eachLimited(await listRecords(kind), AT_ONCE, async (record) => {
    try {
      await apiJson(apiPath`/${kind.kind}/${record.id}`, { method: 'DELETE' })
    } catch (error) {
      const name = record[kind.nameKey] ?? record.name ?? record.id
      refused.push(`${String(name)}: ${reasonOf(error)}`)
    }
  })
  return refused
}

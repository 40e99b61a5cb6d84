import type { AudioZone } from './types'

export interface Membership {
  zoneId: string
  memberId: string
  zoneName: string
}

/** The zone of each wall panel; of several it is the first. */
export function panelZones(zones: readonly AudioZone[]): Map<string, Membership> {
  const found = new Map<string, Membership>()
  for (const { id: zoneId, name: zoneName, members } of zones) {
    for (const { id: memberId, panelId } of members) {
      if (panelId && !found.has(panelId)) found.set(panelId, { zoneId, memberId, zoneName })
    }
  }
  return found
}

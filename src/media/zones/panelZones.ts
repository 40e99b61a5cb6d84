import type { AudioZone } from './types'

export interface Membership {
  zoneId: string
  memberId: string
  zoneName: string
}

/**
 * Maps the id of each wall panel to its zone. If a panel is in several zones, the first one counts.
 */
export function panelZones(zones: readonly AudioZone[]): Map<string, Membership> {
  const zoneByPanel = new Map<string, Membership>()
  for (const { id: zoneId, name: zoneName, members } of zones) {
    for (const { id: memberId, panelId } of members) {
      if (panelId && !zoneByPanel.has(panelId))
        zoneByPanel.set(panelId, { zoneId, memberId, zoneName })
    }
  }
  return zoneByPanel
}

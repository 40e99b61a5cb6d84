/*
 * Turns each audio zone into a menu item that passes the whole zone to `choose`; a missing or
 * empty icon becomes `speaker_group`.
 */
import type { MenuItem } from '@/ui/UiMenu.vue'
import type { AudioZone } from '../zones/types'

/** The zones as a menu. */
export const zoneItems = (
  zones: readonly AudioZone[],
  choose: (zone: AudioZone) => void,
): MenuItem[] =>
  zones.map((zone) => ({
    label: zone.name,
    icon: zone.icon || 'speaker_group',
    onSelect: () => choose(zone),
  }))

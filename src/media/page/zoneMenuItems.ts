/*
 * Maps zones to menu items in the same order, with `speaker_group` as the icon where a zone has
 * none.
 */
import type { MenuItem } from '@/ui/UiMenu.vue'
import type { AudioZone } from '../zones/types'

export const zoneMenuItems = (
  zones: readonly AudioZone[],
  choose: (zone: AudioZone) => void,
): MenuItem[] =>
  zones.map((zone) => ({
    label: zone.name,
    icon: zone.icon || 'speaker_group',
    onSelect: () => choose(zone),
  }))

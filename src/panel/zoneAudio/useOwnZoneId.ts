import { computed } from 'vue'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { panelZones } from '@/media/zones/panelZones'
import { useAudioZonesStore } from '@/media/zones/useAudioZonesStore'

/**
 * The id of the audio zone that this device belongs to. It is null if there is none, or until the
 * zones are loaded.
 */
export function useOwnZoneId() {
  const audio = useAudioZonesStore()
  const panel = useTouchPanelStore()
  return computed(() => panelZones(audio.zones).get(panel.panelId ?? '')?.zoneId ?? null)
}

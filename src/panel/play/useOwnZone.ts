import { computed } from 'vue'
import { panelZones } from '@/media/zones/panelZones'
import { useAudioZonesStore } from '@/media/zones/useAudioZonesStore'
import { useTouchPanelStore } from '../useTouchPanelStore'

/** The audio zone that this device belongs to, once the zones are known. */
export function useOwnZone() {
  const audio = useAudioZonesStore()
  const panel = useTouchPanelStore()
  return computed(() => panelZones(audio.zones).get(panel.panelId ?? '')?.zoneId ?? null)
}

import { defineStore } from 'pinia'
import { zoneNormalizer } from '../serviceZones'
import { irrigation } from './irrigation'
import type { IrrigationWaterSource, IrrigationZone } from './types'
import { waterZones, zoneDefaults } from './waterZones'

const GLOBAL_ZONE_ID = 'global'

export const normalizeIrrigationZone = zoneNormalizer<IrrigationZone>({
  ...zoneDefaults,
  icon: irrigation.icon,
  waterSources: [],
})

export const useIrrigationStore = defineStore('irrigation', () => {
  const { common, parts } = waterZones('irrigation', normalizeIrrigationZone)

  return {
    ...common,
    leakDetected: parts.createAlarm('leakDetected', 'leak_detected', 'leak_cleared'),

    setRainDelay: (zoneId: string, hours: number) =>
      parts.sendCommand(zoneId, 'rain-delay', { hours }),

    /**
     * Adds a water source. If `zoneId` is empty, the source serves all zones. Such a source is in
     * no zone's list, so the app doesn't show it.
     */
    addWaterSource: (
      zoneId: string,
      deviceId: string,
      sourceType: string,
      config?: Record<string, unknown>,
    ) =>
      parts.add<IrrigationWaterSource>(zoneId || GLOBAL_ZONE_ID, 'waterSources', 'water-sources', {
        deviceId,
        sourceType,
        config,
      }),
    deleteWaterSource: (id: string, zoneId = '') =>
      parts.remove(zoneId, 'waterSources', 'water-sources', id),
  }
})

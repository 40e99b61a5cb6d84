/*
 * Creates the pool's store from the parts that it shares with irrigation, and adds two alarms and
 * the command for maintenance.
 */
import { defineStore } from 'pinia'
import { zoneNormalizer } from '../serviceZones'
import { pool } from './pool'
import type { PoolZone } from './types'
import { waterZones, zoneDefaults } from './waterZones'

/**
 * The defaults have no waterSources, so the normalizer drops that field from a pool zone.
 */
export const normalizePoolZone = zoneNormalizer<PoolZone>({ ...zoneDefaults, icon: pool.icon })

export const usePoolStore = defineStore('pool', () => {
  const { common, parts } = waterZones('pool', normalizePoolZone)

  return {
    ...common,
    chemicalAlert: parts.createAlarm('chemicalAlert', 'chemical_alert', 'chemical_cleared'),
    temperatureAlert: parts.createAlarm(
      'temperatureAlert',
      'temperature_alert',
      'temperature_cleared',
    ),

    // The hub turns the hours into an end time, which comes back as maintenanceUntil in the
    // runtime.
    setMaintenance: (zoneId: string, hours: number) =>
      parts.sendCommand(zoneId, 'maintenance', { hours }),
  }
})

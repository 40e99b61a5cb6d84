import { defineStore } from 'pinia'
import { pool } from './pool'
import type { PoolZone } from './types'
import { normalizeZone, waterZones, zoneDefaults } from './waterZones'

const defaults: PoolZone = { ...zoneDefaults, icon: pool.icon }

export const normalizePoolZone = (record: object) => normalizeZone(record, defaults)

/** The pool: its pumps, its water, and what it is treated with. */
export const usePoolStore = defineStore('pool', () => {
  const { common, parts } = waterZones('pool', normalizePoolZone)

  return {
    ...common,
    chemicalAlert: parts.alarm('chemicalAlert', 'chemical_alert', 'chemical_cleared'),
    temperatureAlert: parts.alarm('temperatureAlert', 'temperature_alert', 'temperature_cleared'),

    setMaintenance: (zoneId: string, hours: number) => parts.tell(zoneId, 'maintenance', { hours }),
  }
})

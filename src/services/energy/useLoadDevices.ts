import { computed } from 'vue'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

const controls = ['switch', 'socket', 'power_meter', 'power_meter_3phase', 'water_meter', 'climate']

/**
 * Returns the devices that use energy and can be switched or measured, as options for a select
 * field.
 */
export function useLoadDevices() {
  const entities = useEntitiesStore()
  return computed(() =>
    entities.devices
      .filter(({ deviceControl }) => deviceControl && controls.includes(deviceControl))
      .map(({ id, deviceName, deviceControl }) => ({
        value: id,
        label: `${deviceName} (${deviceControl})`,
      })),
  )
}

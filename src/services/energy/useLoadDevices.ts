import { computed } from 'vue'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

const controls = ['switch', 'socket', 'power_meter', 'power_meter_3phase', 'water_meter', 'climate']

/** The devices that take energy and can be switched or measured, as options of a choice. */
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

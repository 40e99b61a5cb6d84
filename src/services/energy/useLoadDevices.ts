import { computed } from 'vue'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'

const loadControls = [
  'switch',
  'socket',
  'power_meter',
  'power_meter_3phase',
  'water_meter',
  'climate',
]

/** Returns the switches, sockets, meters and climate devices, as options for a select field. */
export function useLoadDevices() {
  const entities = useEntitiesStore()
  return computed(() =>
    entities.devices
      .filter(({ deviceControl }) => deviceControl && loadControls.includes(deviceControl))
      .map(({ id, deviceName, deviceControl }) => ({
        value: id,
        label: `${deviceName} (${deviceControl})`,
      })),
  )
}

import type { Integration } from '@/devices/model/types'

/**
 * What the wizard shows for a type of integration: `step` is the form for a new device, `symbol` is
 * the icon in the list of integrations.
 */
interface DeviceSource {
  step: 'device' | 'matter' | 'camera'
  symbol: string
}

const sources: Record<string, DeviceSource> = {
  knx: { step: 'device', symbol: '🔌' },
  matter: { step: 'matter', symbol: '♾️' },
  camera: { step: 'camera', symbol: '📹' },
  cameras: { step: 'camera', symbol: '📹' },
}

export function deviceSourceOf({ integrationType }: Integration): DeviceSource | undefined {
  const type = (integrationType ?? '').toLowerCase()
  return Object.hasOwn(sources, type) ? sources[type] : undefined
}

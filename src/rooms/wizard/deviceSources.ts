import type { Integration } from '@/devices/model/types'

/**
 * For a type of integration: the form that adds a device in the wizard's second step, and the icon
 * in the list of integrations.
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

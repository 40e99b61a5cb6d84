import type { Integration } from '@/devices/model/types'

/** How devices of an integration are added: the form in the wizard's second step, and its icon. */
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

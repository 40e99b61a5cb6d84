import type { Integration } from '@/devices/model/types'

/** An integration through which devices can be added: the form in the wizard's second step. */
interface Source {
  step: 'device' | 'matter' | 'camera'
  symbol: string
}

const sources: Record<string, Source> = {
  knx: { step: 'device', symbol: '🔌' },
  matter: { step: 'matter', symbol: '♾️' },
  camera: { step: 'camera', symbol: '📹' },
  cameras: { step: 'camera', symbol: '📹' },
}

export function deviceSourceOf({ integrationType }: Integration): Source | undefined {
  const type = (integrationType ?? '').toLowerCase()
  return Object.hasOwn(sources, type) ? sources[type] : undefined
}

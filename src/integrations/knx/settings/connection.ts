import type { IntegrationRecord } from '../../frame/integrations'

/** What the hub needs to know to reach a KNX installation. */
export interface KnxConnection {
  address: string
  port: number | null
  physicalAddress: string
  /** A line of its own to the interface; else the hub listens to what is sent to all. */
  forceTunneling: boolean
  interface: string
  localEchoInTunneling: boolean
  loglevel: string
}

export function connectionOf({ config }: IntegrationRecord): KnxConnection {
  const text = (value: unknown, usual = '') => (value ? String(value) : usual)
  const flag = (value: unknown) => (typeof value === 'boolean' ? value : true)
  return {
    address: text(config.address),
    port: Number(config.port) || 3671,
    physicalAddress: text(config.physicalAddress, '1.1.1'),
    forceTunneling: flag(config.forceTunneling),
    interface: text(config.interface),
    localEchoInTunneling: flag(config.localEchoInTunneling),
    loglevel: text(config.loglevel, 'info'),
  }
}

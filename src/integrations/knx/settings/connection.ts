import type { IntegrationRecord } from '../../frame/integrations'

export interface KnxConnection {
  address: string
  port: number | null
  physicalAddress: string
  /**
   * True for IP tunneling, where the hub has its own connection to the interface. False for IP
   * routing, where telegrams are sent by multicast.
   */
  forceTunneling: boolean
  interface: string
  localEchoInTunneling: boolean
  loglevel: string
}

export function knxConnectionFromConfig({ config }: IntegrationRecord): KnxConnection {
  const text = (value: unknown, fallback = '') => (value ? String(value) : fallback)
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

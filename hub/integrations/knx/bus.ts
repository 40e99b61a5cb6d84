import type { KnxAddress } from '../../home/buses/knx'
import type { SentDevice, SentIntegration, SentValue } from '../../home/home'
import type { Hub } from '../../hub'
import { encode } from './encoding'

export interface Telegram {
  integration: SentIntegration
  /** The individual address of the sender. */
  source: string
  address: KnxAddress
  apci: 'Write' | 'Read' | 'Response'
  value?: unknown
}

const LOAD_STEP_MS = 50
const ROUTINE_MS = 3000

/**
 * Simulates the KNX bus and passes each telegram to `onTelegram`. Telegrams come from the hub, from
 * devices whose values change, and from wall switches.
 */
export function knxBus(hub: Hub, onTelegram: (telegram: Telegram) => void) {
  const { home } = hub
  const buses = () => home.integrations.filter(({ integrationType }) => integrationType === 'knx')
  const addressesOf = (id: string) => home.buses.datapoints.get(id)?.knx ?? []

  const own = ({ config }: SentIntegration) => String(config?.physicalAddress ?? '1.1.1')
  const sourceOf = (device?: SentDevice) =>
    device ? `1.1.${10 + (home.devices.indexOf(device) % 240)}` : '1.1.250'

  /**
   * Returns the record of a group address. If the ETS project doesn't contain the address, this is
   * a new record, so that the address can be used nevertheless.
   */
  const find = (id: string, groupAddress: string): KnxAddress =>
    addressesOf(id).find((address) => address.groupAddress === groupAddress) ?? { groupAddress }

  function send(telegram: Telegram) {
    if (!telegram.integration.connected || !telegram.integration.enabled) return
    const { address, apci, value } = telegram
    if (apci !== 'Read') {
      address.currentValue = value
      address.last_updated = new Date().toISOString()
    }
    onTelegram(telegram)
  }

  /** Finds the device value that a group address sets or reports. */
  function linkOf(id: string, groupAddress: string) {
    for (const device of home.devices) {
      if (device.integrationId !== id) continue
      for (const value of device.values) {
        for (const side of ['control', 'status'] as const) {
          if (addressIn(value, side) === groupAddress) return { device, value, side }
        }
      }
    }
  }

  function answer(integration: SentIntegration, address: KnxAddress) {
    if (address.currentValue === undefined || address.currentValue === null) return
    const source = sourceOf(linkOf(integration.id, address.groupAddress)?.device)
    send({ integration, source, address, apci: 'Response', value: address.currentValue })
  }

  function read(integration: SentIntegration, address: KnxAddress) {
    send({ integration, source: own(integration), address, apci: 'Read' })
    answer(integration, address)
  }

  function speak(
    deviceId: string | undefined,
    say: (device: SentDevice, on: SentIntegration) => void,
  ) {
    const device = home.devices.find(({ id }) => id === deviceId)
    const integration = buses().find(({ id }) => id === device?.integrationId)
    if (device && integration) say(device, integration)
  }

  hub.internalEvents.on('command', (deviceId, valueKey, wish) =>
    speak(deviceId, (device, integration) => {
      const value = device.values.find((item) => item.valueKey === valueKey)
      const wanted = value && addressIn(value, 'control')
      if (!wanted) return
      const address = find(integration.id, wanted)
      send({ integration, source: own(integration), address, apci: 'Write', value: wish })
    }),
  )
  hub.internalEvents.on('value', (value) => {
    const told = addressIn(value, 'status')
    if (!told) return
    speak(value.deviceId, (device, integration) => {
      const address = find(integration.id, told)
      const source = sourceOf(device)
      send({ integration, source, address, apci: 'Write', value: value.currentValue })
    })
  })

  let turn = 0
  /**
   * Sends telegrams that have no effect on the home, such as requests for a value, so that there is
   * always some traffic on the bus.
   */
  function simulateTraffic(count: number) {
    for (const integration of buses()) {
      const addresses = addressesOf(integration.id)
      for (let told = 0; told < count && addresses.length > 0; told++) {
        const address = addresses[(turn += 7) % addresses.length]!
        const isDevices = address.is_read_only !== undefined
        if (!isDevices || turn % 3 > 0) {
          const value = isDevices ? address.currentValue : turn % 2 === 0
          const source = sourceOf(linkOf(integration.id, address.groupAddress)?.device)
          send({ integration, source, address, apci: 'Write', value })
        } else read(integration, address)
      }
    }
  }
  if (hub.simulateActivity) hub.every(ROUTINE_MS, () => simulateTraffic(1))
  if (hub.busLoad) {
    let owed = 0
    hub.every(LOAD_STEP_MS, () => {
      owed += (hub.busLoad * LOAD_STEP_MS) / 1000
      simulateTraffic(Math.floor(owed))
      owed %= 1
    })
  }

  return { find, linkOf, send, read, own }
}

function addressIn(value: SentValue, side: 'control' | 'status'): string | undefined {
  const link = value[`${side}Knx`] as { groupAddress?: string } | undefined
  return link?.groupAddress
}

export const payloadOf = ({ apci, address, value }: Telegram) =>
  apci === 'Read' ? '' : encode(address.dpt ?? address.dptType ?? undefined, value).toString('hex')

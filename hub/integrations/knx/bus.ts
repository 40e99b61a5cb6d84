/*
 * Turns commands and changed values into KNX telegrams, and adds background traffic if this is
 * wanted. Every telegram goes through `send`, which drops it if the integration is off or
 * disconnected, updates the record of the address and then calls `onTelegram`. A command is
 * written to the control address in the name of the hub, while a new value is reported on the
 * status address in the name of the device. The returned functions let callers send and read on
 * the same bus.
 */
import type { KnxAddress } from '../../home/buses/knx'
import type { SentDevice, SentIntegration, SentValue } from '../../home/home'
import type { Hub } from '../../hub'
import { encode } from './encoding'

export interface Telegram {
  integration: SentIntegration
  /** The individual address of the sender. */
  source: string
  /**
   * The record itself and not a copy: `send` stores the new value in it.
   */
  address: KnxAddress
  apci: 'Write' | 'Read' | 'Response'
  value?: unknown
}

const LOAD_STEP_MS = 50
const TRAFFIC_INTERVAL_MS = 3000

/**
 * Simulates the KNX bus and passes each telegram to `onTelegram`. Telegrams come from the hub, from
 * devices whose values change, and from wall switches.
 */
export function knxBus(hub: Hub, onTelegram: (telegram: Telegram) => void) {
  const { home } = hub
  const buses = () => home.integrations.filter(({ integrationType }) => integrationType === 'knx')
  const addressesOf = (id: string) => home.buses.datapoints.get(id)?.knx ?? []

  const ownAddressOf = ({ config }: SentIntegration) => String(config?.physicalAddress ?? '1.1.1')
  // Derived from the position in the list: the first device is 1.1.10 and the 240th is 1.1.249,
  // then the numbers repeat. So no device gets 1.1.250, which is used if the sender is unknown.
  // Deleting a device shifts the addresses of those after it.
  const sourceOf = (device?: SentDevice) =>
    device ? `1.1.${10 + (home.devices.indexOf(device) % 240)}` : '1.1.250'

  /**
   * Returns the record of a group address. If the ETS project doesn't contain the address, this is
   * a new record, so that the address can be used nevertheless.
   */
  const findAddress = (id: string, groupAddress: string): KnxAddress =>
    addressesOf(id).find((address) => address.groupAddress === groupAddress) ?? { groupAddress }

  function send(telegram: Telegram) {
    if (!telegram.integration.connected || !telegram.integration.enabled) return
    const { address, apci, value } = telegram
    // A request carries no value, so it must not overwrite the last one. The record is updated
    // before `onTelegram` is called, which therefore sees the new state.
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
        // If a value uses the same address for both directions, the result is `control`.
        for (const direction of ['control', 'status'] as const) {
          if (addressIn(value, direction) === groupAddress) return { device, value, direction }
        }
      }
    }
  }

  function sendResponse(integration: SentIntegration, address: KnxAddress) {
    // An address whose value isn't known gives no response. The values 0 and false are known and
    // are sent.
    if (address.currentValue === undefined || address.currentValue === null) return
    const source = sourceOf(linkOf(integration.id, address.groupAddress)?.device)
    send({ integration, source, address, apci: 'Response', value: address.currentValue })
  }

  // Sends the request and directly after it the response, so both have been passed to `onTelegram`
  // when this returns.
  function read(integration: SentIntegration, address: KnxAddress) {
    send({ integration, source: ownAddressOf(integration), address, apci: 'Read' })
    sendResponse(integration, address)
  }

  // Does nothing if the device is unknown or belongs to an integration of another type, so the
  // listeners below can pass on every event.
  function withKnxDevice(
    deviceId: string | undefined,
    act: (device: SentDevice, on: SentIntegration) => void,
  ) {
    const device = home.devices.find(({ id }) => id === deviceId)
    const integration = buses().find(({ id }) => id === device?.integrationId)
    if (device && integration) act(device, integration)
  }

  hub.internalEvents.on('command', (deviceId, valueKey, newValue) =>
    withKnxDevice(deviceId, (device, integration) => {
      // Values without a control address, such as pure readings, cause no telegram.
      const value = device.values.find((item) => item.valueKey === valueKey)
      const controlAddress = value && addressIn(value, 'control')
      if (!controlAddress) return
      const address = findAddress(integration.id, controlAddress)
      send({
        integration,
        source: ownAddressOf(integration),
        address,
        apci: 'Write',
        value: newValue,
      })
    }),
  )
  hub.internalEvents.on('value', (value) => {
    const statusAddress = addressIn(value, 'status')
    if (!statusAddress) return
    withKnxDevice(value.deviceId, (device, integration) => {
      const address = findAddress(integration.id, statusAddress)
      const source = sourceOf(device)
      send({ integration, source, address, apci: 'Write', value: value.currentValue })
    })
  })

  let addressIndex = 0
  /**
   * Sends telegrams that have no effect on the home, such as requests for a value, so that there is
   * always some traffic on the bus.
   */
  function simulateTraffic(count: number) {
    for (const integration of buses()) {
      const addresses = addressesOf(integration.id)
      for (let sentCount = 0; sentCount < count && addresses.length > 0; sentCount++) {
        // Steps of 7 mix the addresses: with a single bus of 10 addresses, the positions are 7, 4,
        // 1, 8 and so on. The index is shared by all buses and continues between calls.
        const address = addresses[(addressIndex += 7) % addresses.length]!
        const isDeviceAddress = address.is_read_only !== undefined
        // Addresses without `is_read_only` are never read; they get true and false depending on
        // the index. The others are sent their current value again, so nothing changes, or are
        // read if the index is divisible by 3, such as 21.
        if (!isDeviceAddress || addressIndex % 3 > 0) {
          const value = isDeviceAddress ? address.currentValue : addressIndex % 2 === 0
          const source = sourceOf(linkOf(integration.id, address.groupAddress)?.device)
          send({ integration, source, address, apci: 'Write', value })
        } else read(integration, address)
      }
    }
  }
  if (hub.simulateActivity) hub.every(TRAFFIC_INTERVAL_MS, () => simulateTraffic(1))
  if (hub.busLoad) {
    let pendingTelegrams = 0
    hub.every(LOAD_STEP_MS, () => {
      // Keeps the fraction for the next step. With a load of 30, each step adds 1.5: the first
      // sends one telegram and keeps 0.5, the second sends two. Each bus gets this number.
      pendingTelegrams += (hub.busLoad * LOAD_STEP_MS) / 1000
      simulateTraffic(Math.floor(pendingTelegrams))
      pendingTelegrams %= 1
    })
  }

  return { findAddress, linkOf, send, read, ownAddressOf }
}

/**
 * The fields are `controlKnx` and `statusKnx`. A value that isn't linked to KNX gives undefined.
 */
function addressIn(value: SentValue, direction: 'control' | 'status'): string | undefined {
  const link = value[`${direction}Knx`] as { groupAddress?: string } | undefined
  return link?.groupAddress
}

/**
 * Returns the value as hexadecimal text, encoded by the data point type of the address. `dpt`
 * takes precedence over `dptType`, and a request has an empty payload.
 */
export const payloadOf = ({ apci, address, value }: Telegram) =>
  apci === 'Read' ? '' : encode(address.dpt ?? address.dptType ?? undefined, value).toString('hex')

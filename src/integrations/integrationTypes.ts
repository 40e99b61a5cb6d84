import type { IntegrationRecord } from './frame/integrations'

interface IntegrationType {
  /** Its own page, at this path below the integration: the route stands in `routes.ts`. */
  page: string | null
  /** What a new one is called and set up with. Without it, people can't add one. */
  first: { name: string; config: Record<string, unknown> } | null
  /** Its file in `/Images`. */
  picture: string | null
}

/** What the client knows of each type, in the order in which people are offered them. */
const types: Record<string, IntegrationType> = {
  matter: {
    page: 'matter',
    first: { name: 'Matter', config: { port: 5540, vendorId: 0xfff1, productId: 0x8000 } },
    picture: 'Matter.svg',
  },
  knx: {
    page: 'knx',
    first: {
      name: 'KNX',
      config: {
        address: '',
        port: 3671,
        physicalAddress: '',
        forceTunneling: true,
        interface: '',
        loglevel: 'info',
      },
    },
    picture: 'KNX.svg',
  },
  zwave: {
    page: 'zwave',
    first: {
      name: 'Z-Wave',
      config: {
        serialPort: '',
        s0LegacyKey: '',
        s2UnauthenticatedKey: '',
        s2AuthenticatedKey: '',
        s2AccessControlKey: '',
        rfRegion: 'Europe',
      },
    },
    picture: 'Zwave.svg',
  },
  homeassistant: {
    page: 'homeassistant',
    first: { name: 'Home Assistant', config: { url: '', accessToken: '', verifySsl: true } },
    picture: 'HomeAssistant.svg',
  },
  zigbee: { page: 'zigbee', first: null, picture: 'ZigBee.svg' },
  bacnet: { page: null, first: null, picture: 'BACnet.svg' },
  modbus: { page: null, first: null, picture: 'Modbus.svg' },
  esphome: { page: null, first: null, picture: 'ESPHome.svg' },
  dali: { page: null, first: null, picture: 'Dali.svg' },
}

const known = (type: string) => (Object.hasOwn(types, type) ? types[type] : undefined)

export const pictureOf = (type: string) => known(type)?.picture

/** The types that people can add. */
export const offeredTypes = Object.entries(types).flatMap(([type, { first }]) =>
  first ? [{ type, ...first }] : [],
)
export type OfferedType = (typeof offeredTypes)[number]

type Known = Pick<IntegrationRecord, 'id' | 'integrationType'>

const path = (id: string, page: string) => `/integrations/${encodeURIComponent(id)}/${page}`

/** Where a press on an integration leads: what it reaches, where there is nothing else to see. */
export const pageOf = ({ id, integrationType }: Known) =>
  path(id, known(integrationType)?.page ?? 'datapoints')

export const settingsOf = ({ id, integrationType }: Known) =>
  path(id, known(integrationType)?.page ?? 'knx')

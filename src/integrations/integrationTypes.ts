import type { IntegrationRecord } from './frame/integrations'

interface IntegrationType {
  /**
   * The last part of the path to the type's page, as in `routes.ts`. Null if the type has no page
   * of its own.
   */
  page: string | null
  /** The name and configuration of a new integration. Null if users can't add one. */
  initial: { name: string; config: Record<string, unknown> } | null
  /** The file name of the type's picture in `/Images`. */
  picture: string | null
}

/** The types that the app knows. The wizard offers them in this order. */
const types: Record<string, IntegrationType> = {
  matter: {
    page: 'matter',
    initial: { name: 'Matter', config: { port: 5540, vendorId: 0xfff1, productId: 0x8000 } },
    picture: 'Matter.svg',
  },
  knx: {
    page: 'knx',
    initial: {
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
    initial: {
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
    initial: { name: 'Home Assistant', config: { url: '', accessToken: '', verifySsl: true } },
    picture: 'HomeAssistant.svg',
  },
  zigbee: { page: 'zigbee', initial: null, picture: 'ZigBee.svg' },
  bacnet: { page: null, initial: null, picture: 'BACnet.svg' },
  modbus: { page: null, initial: null, picture: 'Modbus.svg' },
  esphome: { page: null, initial: null, picture: 'ESPHome.svg' },
  dali: { page: null, initial: null, picture: 'Dali.svg' },
}

const typeInfo = (type: string) => (Object.hasOwn(types, type) ? types[type] : undefined)

export const pictureOf = (type: string) => typeInfo(type)?.picture

/** The types that users can add. */
export const addableTypes = Object.entries(types).flatMap(([type, { initial }]) =>
  initial ? [{ type, ...initial }] : [],
)
export type AddableType = (typeof addableTypes)[number]

type IntegrationRef = Pick<IntegrationRecord, 'id' | 'integrationType'>

const path = (id: string, page: string) => `/integrations/${encodeURIComponent(id)}/${page}`

/**
 * Returns the path of the page that opens when an integration is clicked. For a type without a page
 * of its own, that is the list of its datapoints.
 */
export const integrationPath = ({ id, integrationType }: IntegrationRef) =>
  path(id, typeInfo(integrationType)?.page ?? 'datapoints')

export const integrationSettingsPath = ({ id, integrationType }: IntegrationRef) =>
  path(id, typeInfo(integrationType)?.page ?? 'knx')

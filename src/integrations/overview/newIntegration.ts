/** The types that people can add, and how each is set up to begin with. */
export const offeredTypes = [
  {
    type: 'matter',
    name: 'Matter',
    config: { port: 5540, vendorId: 0xfff1, productId: 0x8000 },
  },
  {
    type: 'knx',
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
  {
    type: 'zwave',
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
  {
    type: 'homeassistant',
    name: 'Home Assistant',
    config: { url: '', accessToken: '', verifySsl: true },
  },
] as const

/**
 * A union of the entries above, which `as const` keeps as literals. Checking `type` therefore
 * narrows `config`: for 'matter' it has `port`, `vendorId` and `productId`. An entry added to the
 * list joins the union without a change here.
 */
export type OfferedType = (typeof offeredTypes)[number]

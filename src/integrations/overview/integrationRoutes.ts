import type { IntegrationRecord } from '../frame/integrations'

/** Types with a page of their own, at the path of that name below the integration. */
const pages = new Set(['knx', 'matter', 'zwave', 'zigbee', 'homeassistant'])

type Known = Pick<IntegrationRecord, 'id' | 'integrationType'>

const path = (id: string, page: string) => `/integrations/${encodeURIComponent(id)}/${page}`

/** Where a press on an integration leads: what it reaches, where there is nothing else to see. */
export const pageOf = ({ id, integrationType }: Known) =>
  path(id, pages.has(integrationType) ? integrationType : 'datapoints')

export const settingsOf = ({ id, integrationType }: Known) =>
  path(id, pages.has(integrationType) ? integrationType : 'knx')

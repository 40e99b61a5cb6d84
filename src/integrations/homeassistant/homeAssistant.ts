/*
 * Turns a stored configuration into a connection form, and exchanges data with the hub about one
 * integration's Home Assistant instance: its connection, container and entities. Answers arrive
 * untyped, so each reader checks their shape or fills in defaults before it passes them on. Failed
 * requests aren't caught here, so callers have to handle a rejection.
 */
import { apiPath } from '@/core/apiPath'
import { isRecord } from '@/core/parseRecords'
import { apiJson, apiSend } from '@/core/transport'
import { listFromResponse } from '../radio/listFromResponse'

/* Requests about the Home Assistant instance that the hub is connected to. */

export interface HaConnection {
  /** `network`: an existing instance. `docker`: a container that runs beside the hub. */
  installType: string
  /**
   * Ignored for `docker`, where `withActualUrl` puts the container's URL in its place.
   */
  url: string
  accessToken: string
  verifySsl: boolean
  /**
   * Null stands for the default port, which `withActualUrl` fills in.
   */
  dockerPort: number | null
}

export interface HaInstanceInfo {
  location_name?: string
  version?: string
}

export interface HaContainerStatus {
  running: boolean
  exists: boolean
  status?: string
  image?: string
}

export interface HaEntity {
  entityId: string
  domain: string
  friendlyName?: string
  state?: string
  haAreaId?: string
  haAreaName?: string
}

export interface HaImportResult {
  created: unknown[]
  skipped: unknown[]
  errors: unknown[]
}

/** The container's host name within its Docker network. */
export const CONTAINER_NAME = 'homeassistant'
const DEFAULT_PORT = 8123

export const containerUrl = (port: number | null) =>
  `http://${CONTAINER_NAME}:${port ?? DEFAULT_PORT}`

/**
 * Accepts a configuration with missing fields. An install type other than "docker" becomes
 * "network", and certificates are verified unless `verifySsl` is exactly false. A port that is
 * missing, 0 or not a number becomes 8123, while the text "8200" becomes the number 8200.
 */
export function haConnectionFromConfig(config: Record<string, unknown>): HaConnection {
  return {
    installType: config.installType === 'docker' ? 'docker' : 'network',
    url: String(config.url ?? ''),
    accessToken: String(config.accessToken ?? ''),
    verifySsl: config.verifySsl !== false,
    dockerPort: Number(config.dockerPort) || DEFAULT_PORT,
  }
}

/** Returns the connection with the URL to use. For a container, the URL follows from the port. */
export const withActualUrl = (form: HaConnection): HaConnection => ({
  ...form,
  url: form.installType === 'docker' ? containerUrl(form.dockerPort) : form.url,
  dockerPort: form.dockerPort ?? DEFAULT_PORT,
})

/**
 * Gives an empty text if the answer has no message, so callers can rely on a string.
 */
const messageIn = (answer: unknown) =>
  isRecord(answer) && typeof answer.message === 'string' ? answer.message : ''

/** Tests the connection, and returns the hub's message. */
export async function testConnection(id: string, form: HaConnection): Promise<string> {
  // Tests the values of the form, which needn't be saved first. The install type and the port
  // aren't sent, since for a container the URL already contains the port.
  const { url, accessToken, verifySsl } = withActualUrl(form)
  const path = apiPath`/integrations/${id}/ha/test-connection`
  return messageIn(await apiSend('POST', path, { url, accessToken, verifySsl }))
}

export const reconnect = (id: string) => apiSend('POST', apiPath`/integrations/${id}/ha/reconnect`)

/**
 * Returns undefined if the answer isn't a record. The fields themselves aren't checked, and each
 * of them may be missing.
 */
export async function readInfo(id: string): Promise<HaInstanceInfo | undefined> {
  const answer = await apiJson(apiPath`/integrations/${id}/ha/info`)
  return isRecord(answer) ? answer : undefined
}

export async function readContainer(id: string): Promise<HaContainerStatus> {
  const answer = await apiJson(apiPath`/integrations/${id}/ha/docker/status`)
  // The defaults come first, so the answer overrides them. An answer that isn't a record reads as
  // a container that doesn't exist, and `{"exists": true}` as one that exists but isn't running.
  return { running: false, exists: false, ...(isRecord(answer) ? answer : {}) }
}

export type ContainerAction = 'start' | 'stop' | 'update'

export const controlContainer = async (id: string, action: ContainerAction): Promise<string> =>
  messageIn(
    await apiSend('POST', apiPath`/integrations/${id}/ha/docker/${action}`, null, { slow: true }),
  )

/**
 * Shared by reading and discovering, so both give entities of the same shape.
 */
const entitiesIn = (answer: unknown) =>
  listFromResponse<HaEntity>(answer, 'entities', 'entityId', {
    entityId: '',
    domain: '',
    friendlyName: '',
  })

export const readEntities = async (id: string) =>
  entitiesIn(await apiJson(apiPath`/integrations/${id}/ha/entities`))

export const discoverEntities = async (id: string) =>
  entitiesIn(await apiSend('POST', apiPath`/integrations/${id}/ha/discover`, null, { slow: true }))

export async function importEntities(
  id: string,
  entityIds: string[],
  roomMapping: Record<string, string>,
): Promise<HaImportResult> {
  const path = apiPath`/integrations/${id}/ha/create-devices`
  const answer = await apiSend('POST', path, { entityIds, roomMapping }, { slow: true })
  // Guarantees the three lists even if the answer leaves some out, so callers can take their
  // lengths without a check. An answer of `{"created": [1]}` still gets empty `skipped` and
  // `errors`.
  return { created: [], skipped: [], errors: [], ...(isRecord(answer) ? answer : {}) }
}

export const readRooms = async () =>
  listFromResponse<{ id: string; roomName: string }>(await apiJson('/rooms'), 'rooms', 'id')

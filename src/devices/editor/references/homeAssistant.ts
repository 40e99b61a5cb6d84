import type { HaEntity } from './datapoints'
import type { HaReferenceConfig } from './references'

const MAX_RESULTS = 60

/** Attributes that describe an entity's looks and abilities, not its state. */
const haHiddenAttributes = new Set([
  'friendly_name',
  'supported_features',
  'supported_color_modes',
  'color_mode',
  'effect_list',
  'hs_color',
  'xy_color',
])

export const entityLabel = ({ friendlyName, entityId }: HaEntity) =>
  friendlyName ? `${friendlyName} (${entityId})` : entityId

/**
 * Returns the entities that match the search, at most `MAX_RESULTS`. `search` has to be in lower
 * case, and a `domain` of null means all domains.
 */
export function findEntities(
  entities: readonly HaEntity[],
  search: string,
  domain: string | null,
): HaEntity[] {
  const matchingEntities = entities.filter(
    (entity) =>
      (domain === null || entity.domain === domain) &&
      [entity.entityId, entity.friendlyName, entity.haAreaName, entity.domain].some((text) =>
        (text ?? '').toLowerCase().includes(search),
      ),
  )
  return matchingEntities.slice(0, MAX_RESULTS)
}

export const domainsOf = (entities: readonly HaEntity[]) =>
  [...new Set(entities.map(({ domain }) => domain))].sort()

/** Returns the attributes from which a value can be read. */
export const attributesOf = ({ attributes }: HaEntity) =>
  Object.keys(attributes ?? {})
    .filter((name) => !haHiddenAttributes.has(name))
    .sort()

/** Returns the services that usually control an entity of this domain. */
export function defaultServices(domain: string) {
  return ['switch', 'light', 'input_boolean'].includes(domain)
    ? { haService: '', haServiceOn: 'turn_on', haServiceOff: 'turn_off' }
    : { haService: 'turn_on', haServiceOn: '', haServiceOff: '' }
}

type Entity = Pick<HaEntity, 'id' | 'entityId' | 'domain' | 'friendlyName'>

/** Creates a link that reads a value from an entity. */
export function statusReference(
  { id, entityId, domain, friendlyName }: Entity,
  oldConfig: Partial<HaReferenceConfig>,
  valueType?: string,
): HaReferenceConfig {
  const { haField, haStateTrue, haStateFalse } = oldConfig
  return {
    haEntityId: id,
    entityId,
    domain,
    friendlyName,
    haField: haField || 'state',
    ...(valueType === 'boolean' && {
      haStateTrue: haStateTrue || 'on',
      haStateFalse: haStateFalse || 'off',
    }),
  }
}

/**
 * Creates a link that controls an entity with services of its domain. Empty service names are left
 * out.
 */
export function controlReference(
  { id, entityId, domain, friendlyName }: Entity,
  { haService, haServiceOn, haServiceOff, haServiceParam }: Partial<HaReferenceConfig>,
): HaReferenceConfig {
  return {
    haEntityId: id,
    entityId,
    domain,
    friendlyName,
    haDomain: domain,
    ...(haService && { haService }),
    ...(haServiceOn && { haServiceOn }),
    ...(haServiceOff && { haServiceOff }),
    ...(haServiceParam && { haServiceParam }),
  }
}

import type { NewZone, PresenceZone } from './types'

/** An emptied number field is null until something is typed again. */
type Typed<T> = { [K in keyof T]: T[K] extends number ? number | null : T[K] }

export type ZoneDraft = Typed<NewZone>
export type EditedZone = Typed<Pick<PresenceZone, 'name' | 'radiusMeters'>> & {
  /** The zone as it was when its form was opened. */
  begun: PresenceZone
}

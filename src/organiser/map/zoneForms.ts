import type { NewZone, ZoneChange } from './types'

/** The same type, but numbers can be null, which is the value of an empty number field. */
type WithEmptyNumbers<T> = { [K in keyof T]: T[K] extends number ? number | null : T[K] }

export type ZoneDraft = WithEmptyNumbers<NewZone>
export type ZoneForm = WithEmptyNumbers<ZoneChange>

import type { NewZone, ZoneChange } from './types'

/** Allows null for all numbers of a type, because an empty number field has the value null. */
type WithEmptyNumbers<T> = { [K in keyof T]: T[K] extends number ? number | null : T[K] }

export type ZoneDraft = WithEmptyNumbers<NewZone>
export type ZoneForm = WithEmptyNumbers<ZoneChange>

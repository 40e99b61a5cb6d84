import type { NewZone, ZoneChange } from './types'

/** An emptied number field is null until something is typed again. */
type Typed<T> = { [K in keyof T]: T[K] extends number ? number | null : T[K] }

export type ZoneDraft = Typed<NewZone>
export type ZoneForm = Typed<ZoneChange>

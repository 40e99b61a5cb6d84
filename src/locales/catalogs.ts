/*
 * Joins the shared and view texts of each language into one catalog and derives the types of
 * catalogs and message keys from the English one. `localeCatalogs` holds the plain catalogs;
 * `fullCatalog` lays the supplement over one of them and returns a new object. A key added in
 * English thus becomes valid everywhere, while other languages may lack it.
 */
import { shared as deShared } from './de/shared'
import { views as deViews } from './de/views'
import { shared as enShared } from './en/shared'
import { views as enViews } from './en/views'
import { shared as esShared } from './es/shared'
import { views as esViews } from './es/views'
import { shared as frShared } from './fr/shared'
import { views as frViews } from './fr/views'
import { shared as itShared } from './it/shared'
import { views as itViews } from './it/views'
import { shared as slShared } from './sl/shared'
import { views as slViews } from './sl/views'
import { supplement } from './supplement'

export const supportedLocales = ['en', 'es', 'fr', 'de', 'it', 'sl'] as const
export type Locale = (typeof supportedLocales)[number]

export type EnglishCatalog = typeof en
/** Texts that are missing here are shown in English. */
export type Catalog = PartialTexts<EnglishCatalog>

type PartialTexts<T> = { [K in keyof T]?: T[K] extends string ? string : PartialTexts<T[K]> }

/**
 * Joins nested names with dots and yields only the texts themselves: { a: { b: 'x' } } gives
 * 'a.b', but not 'a'.
 */
type KeysOf<T> = {
  [K in keyof T & string]: T[K] extends string ? K : `${K}.${KeysOf<T[K]>}`
}[keyof T & string]

/** The keys of all texts. */
export type MessageKey = KeysOf<EnglishCatalog> | KeysOf<(typeof supplement)['en']>

const en = { ...enShared, views: enViews }

export const localeCatalogs: Partial<Record<Locale, Catalog>> = {
  en,
  es: { ...esShared, views: esViews },
  fr: { ...frShared, views: frViews },
  de: { ...deShared, views: deViews },
  it: { ...itShared, views: itViews },
  sl: { ...slShared, views: slViews },
}

/**
 * Returns a language's catalog merged with its texts from `supplement.ts`. `localeCatalogs` itself
 * stays unchanged.
 */
export function fullCatalog(locale: Locale): Catalog {
  return mergeTexts(localeCatalogs[locale] ?? {}, supplement[locale])
}

/**
 * Where both have a text, `extra` wins. Groups are merged recursively: { a: { b: '1' } } and { a:
 * { c: '2' } } give both b and c under a. Each merged level is copied first, which keeps `base`
 * unchanged; groups that `extra` doesn't mention are shared with it.
 */
function mergeTexts<T extends object>(base: T, extra: object): T {
  const result = { ...base } as Record<string, unknown>
  for (const [name, value] of Object.entries(extra)) {
    const existing = result[name]
    result[name] =
      typeof value === 'object' ? mergeTexts((existing ?? {}) as object, value as object) : value
  }
  return result as T
}

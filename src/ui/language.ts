/** The texts that the kit has of its own and that can be read in every language. */
export type OwnText =
  'Cancel' | 'Clear' | 'Close' | 'Confirm' | 'Loading...' | 'OK' | 'Search' | 'Try again'

interface Language {
  /** Its two letters. */
  code(): string
  textOf(text: OwnText): string
}

let chosen: Language = { code: () => 'en', textOf: (text) => text }
/** The kit has no catalogs: the translator hands in what it needs of them. */
export const handInLanguage = (language: Language) => {
  chosen = language
}

export const ownText = (text: OwnText) => chosen.textOf(text)

/** What a name bears as `lang`: with `hyphens-auto` a long one then breaks at syllables. */
export const nameLanguage = () => chosen.code()

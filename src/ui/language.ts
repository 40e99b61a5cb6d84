/** The texts that the components in `src/ui` contain themselves. */
export type KitText =
  'Cancel' | 'Clear' | 'Close' | 'Confirm' | 'Loading...' | 'OK' | 'Search' | 'Try again'

interface Language {
  /** The two-letter code, such as `en`. */
  code(): string
  textOf(text: KitText): string
}

let currentLanguage: Language = { code: () => 'en', textOf: (text) => text }
/** `src/ui` has no translations itself. `locales/index.ts` passes them in when the app starts. */
export const setKitLanguage = (language: Language) => {
  currentLanguage = language
}

export const kitText = (text: KitText) => currentLanguage.textOf(text)

/**
 * Returns the value for the `lang` attribute of a name. Together with `hyphens-auto`, a long name
 * then breaks at its syllables.
 */
export const languageCode = () => currentLanguage.code()

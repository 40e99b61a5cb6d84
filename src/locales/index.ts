import { markRaw } from 'vue'
import { createI18n, type I18n, type Translate } from 'vue-i18n'
import { setKitLanguage, type KitText } from '@/ui/language'
import {
  fullCatalog,
  localeCatalogs,
  supportedLocales,
  type Locale,
  type MessageKey,
} from './catalogs'

export { localeCatalogs, supportedLocales, type Locale }
export type { MessageKey } from './catalogs'

export const defaultLocale: Locale = 'en'

let translator: I18n | undefined

const kitTexts: Record<KitText, MessageKey> = {
  Cancel: 'common.cancel',
  Clear: 'common.clear',
  Close: 'common.close',
  Confirm: 'common.confirm',
  'Loading...': 'common.loading',
  OK: 'common.ok',
  Search: 'common.search',
  'Try again': 'settingsForm.retry',
}

/**
 * Returns a text for the translator. Texts without placeholders are returned as a function, so that
 * the library doesn't compile them. This makes the app start faster on a slow wall panel.
 */
function textOf(catalog: unknown, key: string) {
  let text = catalog
  for (const name of key.split('.')) text = (text as Record<string, unknown> | undefined)?.[name]
  if (typeof text !== 'string') return null
  return /[{@|\\]/.test(text) ? text : () => text
}

export function createAppI18n(): I18n {
  translator = createI18n({
    legacy: false,
    globalInjection: true,
    messageResolver: textOf,
    locale: defaultLocale,
    fallbackLocale: defaultLocale,
    messages: Object.fromEntries(supportedLocales.map((code) => [code, rawCatalog(code)])),
    // Don't warn about missing translations: some groups are in English only, on purpose.
    missingWarn: false,
    fallbackWarn: false,
  })
  const { locale, t } = translator.global
  setKitLanguage({ code: () => locale.value, textOf: (text) => t(kitTexts[text]) })
  return translator
}

export function setI18nLocale(code: string): void {
  if (!translator) {
    console.warn('i18n not initialized yet')
    return
  }
  const { global } = translator
  if (global.locale.value === code) return
  if (!isLocale(code) || !localeCatalogs[code]) {
    console.warn(`Locale '${code}' not found, falling back to English`)
    global.locale.value = defaultLocale
    return
  }
  global.setLocaleMessage(code, rawCatalog(code))
  global.locale.value = code
}

/** Translates a text in stores and plain functions. Components use `useI18n` instead. */
export const translate: Translate = (key, named = {}) => translator?.global.t(key, named) ?? key

export const isLocale = (code: unknown): code is Locale => supportedLocales.includes(code as Locale)

/** `markRaw`, because texts never change and needn't be reactive. */
const rawCatalog = (code: Locale) => markRaw(fullCatalog(code))

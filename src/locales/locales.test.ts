/*
 * Checks the language catalogs as plain data, then the translator and the locale store working
 * together. Nested catalogs are flattened into pairs of dotted key and text, and each installed
 * language is compared with English by keys, placeholders and plural forms. The later tests put a
 * language into local storage, start the translator, and let the store read that language and pass
 * it on. `english` and `installed` are built once, when the module loads, and the tests only read
 * them.
 */
import { baseCompile } from '@intlify/message-compiler'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { languageCode, kitText } from '@/ui/language'
import { fullCatalog, localeCatalogs, supportedLocales, type Locale } from './catalogs'
import { createAppI18n } from './index'
import { useLocaleStore } from './useLocaleStore'

/**
 * Walks the tree recursively and carries the path along in `prefix`: `{ nav: { pool: 'Pool' } }`
 * gives `[['nav.pool', 'Pool']]`. Whatever isn't a string is taken for a nested group.
 */
const textsOf = (tree: object, prefix = ''): [string, string][] =>
  Object.entries(tree).flatMap(([key, value]) =>
    typeof value === 'string' ? [[prefix + key, value]] : textsOf(value, `${prefix}${key}.`),
  )
/**
 * Sorted, because a translation may need another word order: `{b} of {a}` gives `{a},{b}`.
 * Repeated placeholders count too. Links such as `@:{'nav.settings'}` don't match, because of the
 * quotes and the dot.
 */
const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort().join()
/**
 * A text without plural forms counts as one branch.
 */
const branches = (text: string) => text.split(' | ').length

const english = new Map(textsOf(fullCatalog('en')))
const installed = Object.keys(localeCatalogs) as Locale[]

describe.each(installed)('the catalog %s', (code) => {
  test('has exactly the fixed number of keys, all of them in English too', () => {
    const texts = textsOf(localeCatalogs[code]!)
    // Counts the catalog without the supplement, so new texts in `supplement.ts` leave these
    // numbers alone.
    expect(texts).toHaveLength(code === 'en' ? 2584 : 2427)
    expect(texts.filter(([key]) => !english.has(key))).toEqual([])
  })

  test('has only valid texts, with the same placeholders and plural forms as in English', () => {
    // Uses the merged catalog, so the texts of the supplement are checked as well.
    const wrong = textsOf(fullCatalog(code)).filter(([key, text]) => {
      let fails = false
      // With this handler a syntax error is recorded and doesn't end the test, so that the result
      // lists every wrong text with its key.
      baseCompile(text, { onError: () => (fails = true) })
      const original = english.get(key)!
      return (
        fails ||
        placeholders(text) !== placeholders(original) ||
        branches(text) !== branches(original)
      )
    })
    expect(wrong).toEqual([])
  })
})

describe('the chosen language', () => {
  beforeEach(() => {
    localStorage.clear()
    setActivePinia(createPinia())
    vi.spyOn(console, 'warn').mockReturnValue()
  })

  // `pt` is not an offered language, and `EN` fails because codes are compared with their case.
  // Both must start in English, as an empty storage does.
  const starts: [stored: string | null, code: Locale, save: string][] = [
    [null, 'en', 'Save'],
    ['pt', 'en', 'Save'],
    ['EN', 'en', 'Save'],
    ...installed.map((code): [string, Locale, string] => [
      code,
      code,
      localeCatalogs[code]!.common!.save!,
    ]),
  ]
  test.each(starts)('a stored language of %s starts the app in %s', async (stored, code, save) => {
    // Null must be skipped, because `setItem` would store it as the string "null".
    if (stored) localStorage.setItem('yavo-locale', stored)
    const { t } = createAppI18n().global
    const locale = useLocaleStore()
    locale.initializeLocale()
    // `initializeLocale` changes only the store. This call takes the language to the translator
    // and writes it to storage, which is how a stored `pt` becomes `en` there.
    await locale.setLocale(locale.currentLocale)
    expect([locale.currentLocale, localStorage.getItem('yavo-locale')]).toEqual([code, code])
    expect(t('common.save')).toBe(save)
    // These keys are in `supplement.ts`. `nav.pool` is in English in every language.
    expect(t('views.timers.secondsLabel')).not.toContain('.')
    expect(t('nav.pool')).toBe('Pool')
    // The panel text links to these two menu names, so it has to show them in the current
    // language, separated by a comma and a space.
    const menuPath = `${t('nav.settings')}, ${t('settingsNav.touchPanels')}`
    expect(t('views.forgottenPanel.text')).toContain(menuPath)
    // The UI kit gets its language and texts from the translator, so it must have followed the
    // change without a call of its own.
    expect([languageCode(), kitText('Cancel')]).toEqual([
      code,
      localeCatalogs[code]!.common!.cancel,
    ])
  })

  test('shows plurals and special characters correctly', () => {
    const { t } = createAppI18n().global
    // With two plural forms, the library takes the first for 1 and the second for 0 and 2.
    const words = [0, 1, 2].map((count) => t('views.routines.triggerCount', { count }))
    expect(words).toEqual(['triggers', 'trigger', 'triggers'])
    // In the message syntax `@` starts a link to another key. The address must still come out with
    // a plain `@`.
    expect(t('views.account.emailPlaceholder')).toMatch(/^[\w.]+@[\w.]+$/)
  })
})

test('the languages are offered in a fixed order', () => {
  expect(supportedLocales).toEqual(['en', 'es', 'fr', 'de', 'it', 'sl'])
})

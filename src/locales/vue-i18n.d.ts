import type { Plugin, Ref } from 'vue'
import type { MessageKey } from './catalogs'

/*
 * Types for the part of vue-i18n that this program uses. The library's own types accept any string
 * as a key. With the types in this file, a key that doesn't exist fails the type check.
 */

export interface Translate {
  (key: MessageKey, named?: Record<string, unknown>): string
}

interface Composer {
  t: Translate
  locale: Ref<string>
  setLocaleMessage(locale: string, messages: object): void
}

export type I18n = Plugin<[]> & { global: Composer }

interface I18nOptions {
  legacy: false
  globalInjection: true
  locale: string
  fallbackLocale: string
  messages: Record<string, object>
  /**
   * Returns the text of a key, or a function that returns the finished text. Returns null if there
   * is no text.
   */
  messageResolver?: (catalog: unknown, key: string) => string | (() => string) | null
  missingWarn?: boolean
  fallbackWarn?: boolean
}

export function createI18n(options: I18nOptions): I18n
export function useI18n(): Composer

declare module 'vue' {
  interface ComponentCustomProperties {
    $t: Translate
  }
}

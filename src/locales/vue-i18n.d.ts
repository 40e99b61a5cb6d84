import type { Plugin, Ref } from 'vue'
import type { MessageKey } from './catalogs'

/*
 * The part of vue-i18n that this program uses. The library's own types let any text pass as a key;
 * with these a screen that asks for a text that doesn't exist fails the type check.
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
  /** The text of a key; null without one. A function answers the finished text. */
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

/*
 * Keeps the chosen language in step between a reactive ref, the translator and local storage.
 * `initializeLocale` only reads the stored code into the ref, so `setLocale` has to be called with
 * it afterwards to make the translator use it.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { readStored } from '@/core/storage'
import { defaultLocale, isLocale, setI18nLocale } from './index'

const STORAGE_KEY = 'yavo-locale'

export const useLocaleStore = defineStore('locale', () => {
  const currentLocale = ref<string>(defaultLocale)

  function initializeLocale() {
    const stored = readStored(STORAGE_KEY)
    // An unknown or absent code leaves the default in place.
    if (isLocale(stored)) currentLocale.value = stored
  }

  async function setLocale(code: string) {
    if (!isLocale(code)) {
      console.warn(`Invalid locale: ${code}. Using ${defaultLocale} instead.`)
      // The replaced code is also the one stored below, so an invalid choice doesn't come back at
      // the next start.
      code = defaultLocale
    }
    try {
      setI18nLocale(code)
      currentLocale.value = code
      // The `?.` skips saving where there is no local storage.
      globalThis.localStorage?.setItem(STORAGE_KEY, code)
    } catch (error) {
      console.error(`Failed to set locale to ${code}:`, error)
      currentLocale.value = defaultLocale
    }
  }

  return { currentLocale, initializeLocale, setLocale }
})

/*
 * Keeps the light or dark mode, the colour and a custom hue, and shows them as classes and inline
 * variables on the root element. The setters change the refs, save the values and then call
 * applyTheme. initTheme goes the other way: storedTheme reads what the device has, with the
 * system's preference as fallback for the mode, and the refs take it over. Until initTheme is
 * called, the refs hold their defaults.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { readStored, writeStored } from '@/core/storage'
import {
  darkThemeColors,
  generateGrayPalette,
  grayShadeKeys,
  colorForMode,
  type ThemeColor,
  type ThemeMode,
} from './themePalettes'

export const useThemeStore = defineStore('theme', () => {
  const mode = ref<ThemeMode>('dark')
  const color = ref<ThemeColor>('default')
  const customHue = ref(200)
  const isDark = computed(() => mode.value === 'dark')

  /**
   * Restores the theme that was chosen on this device. It stores nothing, so that a device without
   * a choice goes on following the system.
   */
  function initTheme() {
    const stored = storedTheme()
    mode.value = stored.mode
    color.value = stored.color ?? color.value
    customHue.value = stored.customHue ?? customHue.value
    // Runs after both values are restored, because the colour has to be matched to the mode, which
    // may now come from the system.
    color.value = colorForMode(mode.value, color.value)
    applyTheme()
  }

  function setMode(next: ThemeMode) {
    mode.value = next
    color.value = colorForMode(next, color.value)
    saveTheme()
    applyTheme()
  }

  /** Returns `system` if no mode was chosen on this device. */
  const chosenMode = (): ThemeMode | 'system' => (chosenTheme() ? mode.value : 'system')

  function chooseMode(next: ThemeMode | 'system') {
    if (next !== 'system') return setMode(next)
    // chosenTheme falls back to the two older keys, so clearing `themeMode` alone could bring an
    // old choice back. The colour and hue stay stored, and initTheme reads them again.
    for (const key of ['themeMode', 'colorStyle', 'theme']) writeStored(key, null)
    initTheme()
  }

  function setColor(next: ThemeColor) {
    color.value = next
    saveTheme()
    applyTheme()
  }

  function setCustomHue(hue: number) {
    customHue.value = hue
    saveTheme()
    // The hue is saved in any case, but it changes the page only while the custom colour is shown.
    if (color.value === 'custom') applyTheme()
  }

  const toggleTheme = () => setMode(isDark.value ? 'light' : 'dark')

  function saveTheme() {
    writeStored('themeMode', mode.value)
    writeStored('themeColor', color.value)
    writeStored('themeCustomHue', String(customHue.value))
  }

  function applyTheme() {
    const { classList, style } = document.documentElement
    classList.toggle('dark', isDark.value)
    // `classList` is live, so its names are copied into an array before some are removed.
    classList.remove(...[...classList].filter((name) => name.startsWith('theme-')))
    if (color.value !== 'default') classList.add(`theme-${color.value}`)
    const customPalette = color.value === 'custom' ? generateGrayPalette(customHue.value) : null
    for (const shade of grayShadeKeys) {
      // Inline values win over those of a stylesheet, so they must go when another colour is
      // chosen.
      if (customPalette) style.setProperty(`--gray-${shade}`, customPalette[shade])
      else style.removeProperty(`--gray-${shade}`)
    }
  }

  return {
    mode,
    color,
    customHue,
    isDark,
    initTheme,
    setMode,
    chosenMode,
    chooseMode,
    setColor,
    setCustomHue,
    toggleTheme,
    cycleTheme: toggleTheme,
    setTheme: setMode,
  }
})

interface StoredTheme {
  mode: ThemeMode
  color?: ThemeColor
  customHue?: number
}

/** Earlier versions stored mode and colour as one value. */
const olderStyles: Record<string, StoredTheme> = {
  light: { mode: 'light' },
  dark: { mode: 'dark' },
  'dark-black': { mode: 'dark', color: 'black' },
  pink: { mode: 'light', color: 'pink' },
  blue: { mode: 'light', color: 'blue' },
}

function chosenTheme(): StoredTheme | null {
  const mode = readStored('themeMode')
  if (mode === 'light' || mode === 'dark') return { mode }
  const olderStyle = readStored('colorStyle') || readStored('theme') || ''
  // `Object.hasOwn` rejects inherited names such as `constructor`. The entry is copied because
  // storedTheme writes the colour and hue into the result, which would otherwise change the table.
  return Object.hasOwn(olderStyles, olderStyle) ? { ...olderStyles[olderStyle]! } : null
}

function storedTheme(): StoredTheme {
  const color = readStored('themeColor')
  // Without a stored hue this gives NaN, which the check below drops. A hue of 0 passes.
  const hue = Number.parseFloat(readStored('themeCustomHue') ?? '')
  const theme = chosenTheme() ?? { mode: prefersDark() ? 'dark' : 'light' }
  if (darkThemeColors.includes(color as ThemeColor)) theme.color = color as ThemeColor
  if (Number.isFinite(hue)) theme.customHue = hue
  return theme
}

const prefersDark = () => window.matchMedia('(prefers-color-scheme: dark)').matches

/*
 * Tests the theme store through what it leaves behind: the classes and inline `--gray-` variables
 * of the root element, and the keys in `localStorage`. `startWith` prepares the storage and the
 * system's preference, then creates and initialises a store. The last test reads the stylesheet as
 * text and compares its shades with `grayShadeKeys`, so that the fixed colours and the computed
 * ones cover the same variables.
 */
import { readFileSync } from 'node:fs'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { darkThemeColors, generateGrayPalette, grayShadeKeys } from './themePalettes'
import { useThemeStore } from './useThemeStore'

const root = document.documentElement
const stylesheet = readFileSync('src/ui/theme.css', 'utf8')

beforeEach(() => {
  localStorage.clear()
  // A class that doesn't belong to the theme. The expected class names include it, which proves
  // that the store leaves it alone.
  root.className = 'other'
  root.removeAttribute('style')
  setActivePinia(createPinia())
})

function startWith(stored: Record<string, string>, systemIsDark = false) {
  // Storage and `matchMedia` must be ready before the store exists, so that it can't read the
  // state too early.
  Object.entries(stored).forEach(([key, value]) => localStorage.setItem(key, value))
  vi.stubGlobal('matchMedia', () => ({ matches: systemIsDark }))
  const theme = useThemeStore()
  theme.initTheme()
  return theme
}

// The older keys carry a mode as well: 'dark-black' gives dark mode on a light system, and `theme:
// 'pink'` gives light mode on a dark one. The hue of 0 is listed because it is valid though falsy,
// and must not turn into the default of 200.
test.each([
  ['nothing, dark system', {}, true, 'other dark', 200],
  ['nothing, light system', {}, false, 'other', 200],
  ['an older style', { colorStyle: 'dark-black' }, false, 'other dark theme-black', 200],
  ['the oldest key', { theme: 'pink' }, true, 'other theme-pink', 200],
  [
    'a colour over an older one',
    { theme: 'pink', themeColor: 'blue' },
    true,
    'other theme-blue',
    200,
  ],
  [
    "black in light mode, which doesn't offer it",
    { themeMode: 'light', themeColor: 'black' },
    true,
    'other',
    200,
  ],
  [
    'invalid values',
    { themeMode: 'DARK', themeColor: 'x', themeCustomHue: 'red' },
    false,
    'other',
    200,
  ],
  ['a hue of 0', { themeMode: 'dark', themeCustomHue: '0' }, false, 'other dark', 0],
])('restores %s', (_name, stored, systemIsDark, classes, hue) => {
  const theme = startWith(stored, systemIsDark)
  expect(root.className).toBe(classes)
  expect(theme.customHue).toBe(hue)
  // Restoring must not write anything, not even to replace older keys or invalid values.
  expect({ ...localStorage }).toEqual(stored)
})

test('a custom hue colours the grays until another colour takes over', () => {
  const theme = startWith({ themeMode: 'light', themeColor: 'custom' })
  // No hue is stored, so these are the channels of shade 500 for the default hue of 200.
  expect(root.style.getPropertyValue('--gray-500')).toBe('99 124 136')
  theme.setCustomHue(0)
  expect(root.style.getPropertyValue('--gray-500')).toBe(generateGrayPalette(0)[500])

  theme.setColor('pink')
  expect(root.className).toBe('other theme-pink')
  expect(root.getAttribute('style') ?? '').toBe('')

  // The hue is remembered for later, but must not colour the grays while pink is active.
  theme.setCustomHue(90)
  expect(root.getAttribute('style') ?? '').toBe('')
  expect(localStorage.getItem('themeCustomHue')).toBe('90')
})

test("switching the mode resets a colour that the new mode doesn't offer", () => {
  const theme = startWith({ themeMode: 'dark', themeColor: 'black' })
  theme.toggleTheme()
  expect(root.className).toBe('other')
  expect(localStorage.getItem('themeMode')).toBe('light')
  expect(localStorage.getItem('themeColor')).toBe('default')
})

test("a device can follow the system's light or dark mode again", () => {
  const theme = startWith({ themeMode: 'light', theme: 'pink', themeCustomHue: '90' }, true)
  expect(theme.chosenMode()).toBe('light')
  theme.chooseMode('system')
  expect(theme.chosenMode()).toBe('system')
  expect(theme.isDark).toBe(true)
  // The older `theme` key has to go too, because on its own it would mean light mode again. The
  // hue says nothing about the mode and stays.
  expect({ ...localStorage }).toEqual({ themeCustomHue: '90' })
})

// The default colour has no class of its own, and the custom one gets its grays as inline styles.
test.each(darkThemeColors.filter((color) => !['default', 'custom'].includes(color)))(
  'the stylesheet has the shades of the colour %s',
  (color) => {
    // Takes the text between the braces of the colour's rule. If the rule is missing, the text is
    // empty, no shades are found and the comparison fails.
    const [, rule = ''] = new RegExp(`\\.theme-${color} {([^}]*)}`).exec(stylesheet) ?? []
    expect([...rule.matchAll(/--gray-(\d+):/g)].map(([, shade]) => shade)).toEqual(grayShadeKeys)
  },
)

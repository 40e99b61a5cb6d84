import { onScopeDispose, watch } from 'vue'
import { darkThemeColors, lightThemeColors, type ThemeColor } from '@/shell/themePalettes'
import { useThemeStore } from '@/shell/useThemeStore'
import { panelConfigDefaults, type PanelConfig } from '../types'
import { useThisPanelStore } from '../useThisPanelStore'

/** A panel's look as somebody arranged it; a colour that its mode doesn't offer is the default. */
export function panelTheme({ themeMode, themeColor, themeCustomHue }: PanelConfig) {
  const mode = themeMode === 'light' ? 'light' : 'dark'
  const offered: readonly string[] = mode === 'light' ? lightThemeColors : darkThemeColors
  const isOffered = themeColor !== undefined && offered.includes(themeColor)
  return {
    mode,
    color: isOffered ? (themeColor as ThemeColor) : 'default',
    hue: themeCustomHue ?? panelConfigDefaults.themeCustomHue,
  } as const
}

/** The panel's look, as long as its screens are shown; then the device's own again. */
export function usePanelTheme() {
  const theme = useThemeStore()
  const before = { mode: theme.mode, color: theme.color, hue: theme.customHue }

  function apply({ mode, color, hue }: typeof before) {
    theme.setMode(mode)
    theme.setColor(color)
    if (color === 'custom') theme.setCustomHue(hue)
  }

  watch(
    () => {
      const { mode, color, hue } = panelTheme(useThisPanelStore().panelConfig)
      return [mode, color, hue] as const
    },
    ([mode, color, hue]) => apply({ mode, color, hue }),
    { immediate: true },
  )
  onScopeDispose(() => apply(before))
}

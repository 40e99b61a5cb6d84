/*
 * Overrides the shared theme with the mode, color and hue from this panel's settings and follows
 * their later changes. When the calling scope is disposed, the values found at the start are put
 * back. Outside panel mode, nothing is touched.
 */
import { onScopeDispose, watch } from 'vue'
import { useTouchPanelStore } from '@/core/useTouchPanelStore'
import { colorForMode } from '@/shell/themePalettes'
import { useThemeStore } from '@/shell/useThemeStore'
import { useThisPanelStore } from '../useThisPanelStore'

/**
 * Applies the panel's theme while its screens are shown. Afterwards the device has its previous
 * theme again.
 */
export function usePanelTheme() {
  if (!useTouchPanelStore().isPanelMode) return
  const theme = useThemeStore()
  // Copy the values now, because the immediate watcher below overwrites them in the store.
  const previousTheme = { mode: theme.mode, color: theme.color, hue: theme.customHue }

  function applyTheme({ mode, color, hue }: typeof previousTheme) {
    theme.setMode(mode)
    theme.setColor(color)
    if (color === 'custom') theme.setCustomHue(hue)
  }

  watch(
    () => {
      const { themeMode, themeColor, themeCustomHue } = useThisPanelStore().settings
      // A missing or unknown mode counts as dark.
      const mode = themeMode === 'light' ? 'light' : 'dark'
      return [mode, colorForMode(mode, themeColor), themeCustomHue] as const
    },
    ([mode, color, hue]) => applyTheme({ mode, color, hue }),
    { immediate: true },
  )
  onScopeDispose(() => applyTheme(previousTheme))
}

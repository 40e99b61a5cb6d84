/*
 * Offers the state of the settings section together with a translated label for the open page,
 * which is looked up by route in both page lists.
 */
import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRoute } from 'vue-router'
import { isWithin } from './plainPath'
import { createSectionNav } from './sectionNav'
import { configurationPages, generalPages } from './settingsPages'

export const settingsNav = createSectionNav()

export function useSettingsNav() {
  const route = useRoute()
  const { t } = useI18n()
  const currentPageLabel = computed(() => {
    const pages = [...configurationPages, ...generalPages]
    const page = pages.find(({ path }) => isWithin(route.path, path))
    // Routes that fit no listed page get this fixed text, which isn't translated.
    return page ? t(page.label) : 'Settings'
  })
  return {
    ...settingsNav.shared,
    isSettingsActive: settingsNav.isActive,
    setSettingsActive: settingsNav.setActive,
    currentPageLabel,
  }
}

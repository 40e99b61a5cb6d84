import { useI18n } from 'vue-i18n'
import type { DeviceMode } from '@/core/useTouchPanelStore'
import type { EnglishCatalog } from '@/locales/catalogs'

const groups = { touch: 'panelPairing', play: 'playPairing' } as const

type Texts = EnglishCatalog['views']
type SharedKey = keyof Texts['panelPairing'] & keyof Texts['playPairing']

/**
 * Wall panels and televisions are paired in the same way, but some texts have a wording for each.
 * Returns a function that translates a text for this mode.
 */
export function usePairingText(mode: DeviceMode) {
  const { t } = useI18n()
  return (key: SharedKey) => t(`views.${groups[mode]}.${key}`)
}

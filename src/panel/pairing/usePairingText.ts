import { useI18n } from 'vue-i18n'
import type { DeviceMode } from '@/core/useTouchPanelStore'
import type { EnglishCatalog } from '@/locales/catalogs'

const groups = { touch: 'panelPairing', play: 'playPairing' } as const

type Texts = EnglishCatalog['views']
type SharedKey = keyof Texts['panelPairing'] & keyof Texts['playPairing']

/**
 * Translates the texts that the pairing of wall panels and that of televisions both have, each with
 * its own wording.
 */
export function usePairingText(mode: DeviceMode) {
  const { t } = useI18n()
  return (key: SharedKey) => t(`views.${groups[mode]}.${key}`)
}

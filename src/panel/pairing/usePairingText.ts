import { useI18n } from 'vue-i18n'
import type { DeviceMode } from '@/core/useTouchPanelStore'
import type { EnglishCatalog } from '@/locales/catalogs'

const textGroups = { touch: 'panelPairing', play: 'playPairing' } as const

type Texts = EnglishCatalog['views']
type SharedKey = keyof Texts['panelPairing'] & keyof Texts['playPairing']

/**
 * Returns a function that translates a text for the pairing of this kind of device. For example,
 * `title` is `views.panelPairing.title` on a wall panel and `views.playPairing.title` on a
 * television.
 */
export function usePairingText(mode: DeviceMode) {
  const { t } = useI18n()
  return (key: SharedKey) => t(`views.${textGroups[mode]}.${key}`)
}

import { withDefaults } from '@/core/hubList'
import { byEntry } from '@/core/ownItems'
import { useSettingsForm, type SettingsForm } from '@/settings/frame/useSettingsForm'
import type { EnergyConfig, TariffBracket } from '../types'
import { useEnergyStore } from '../useEnergyStore'

/*
 * Both records hold what nobody has by heart: keys, places, prices. Until the hub has told them,
 * there is nothing to save.
 */

const initialConfig: Required<EnergyConfig> = {
  enabled: false,
  currency: '€',
  priceProvider: 'MANUAL',
  priceApiKey: '',
  priceApiUrl: '',
  optimizationMode: 'BALANCED',
  geminiEnabled: false,
  locationLatitude: null,
  locationLongitude: null,
}

/** The fields of the form alone: whatever else a hub tells isn't the form's to send back. */
function configIn(config: EnergyConfig | null): Required<EnergyConfig> {
  const known = withDefaults({ ...initialConfig, ...config }, initialConfig)
  const names = Object.keys(initialConfig) as (keyof EnergyConfig)[]
  return Object.fromEntries(names.map((name) => [name, known[name]])) as typeof known
}

export type ConfigForm = SettingsForm<Required<EnergyConfig>>

export function useConfigForm(): ConfigForm {
  const energy = useEnergyStore()
  return useSettingsForm({
    initial: initialConfig,
    async load() {
      await energy.loadConfig()
      return configIn(energy.config)
    },
    save: (config) => energy.saveConfig(config),
    saved: () => 'Energy settings saved',
  })
}

/** A bracket as it is typed: a price can be missing. */
export type BracketDraft = Omit<TariffBracket, 'pricePerKwh'> & { pricePerKwh: number | null }
export type TariffForm = SettingsForm<{ brackets: BracketDraft[] }>

/** The home's first tariff; the hub may hold more, which stay as they are. */
export function useTariffForm(): TariffForm {
  const energy = useEnergyStore()
  return useSettingsForm({
    initial: { brackets: [] as BracketDraft[] },
    async load() {
      await energy.loadTariffs()
      const brackets = energy.tariffs[0]?.brackets ?? []
      return {
        brackets: brackets.map((bracket) => ({
          ...bracket,
          pricePerKwh: bracket.pricePerKwh === '' ? null : bracket.pricePerKwh,
        })),
      }
    },
    save: ({ brackets }) =>
      energy.saveTariff(energy.tariffs[0]?.id, {
        brackets: brackets.map((bracket) => ({
          ...bracket,
          pricePerKwh: bracket.pricePerKwh ?? '',
        })),
      }),
    saved: () => 'Tariffs saved',
    merge: byEntry('brackets', ({ startTime }: BracketDraft) => startTime),
  })
}

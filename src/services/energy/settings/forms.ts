import { fillDefaults } from '@/core/parseRecords'
import { mergeByEntry } from '@/core/mergeOwnItems'
import { useSettingsForm, type SettingsForm } from '@/settings/frame/useSettingsForm'
import type { EnergyConfig, TariffBracket } from '../types'
import { useEnergyStore } from '../useEnergyStore'

/*
 * The forms for the energy settings and the tariffs. Both can only be saved after their record was
 * loaded. Otherwise their default values would overwrite the stored API key, location and prices.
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

/**
 * Returns only the fields that the form has. Other fields of the hub's record must not be sent
 * back.
 */
function toConfigForm(config: EnergyConfig | null): Required<EnergyConfig> {
  const completeConfig = fillDefaults({ ...initialConfig, ...config }, initialConfig)
  const names = Object.keys(initialConfig) as (keyof EnergyConfig)[]
  return Object.fromEntries(
    names.map((name) => [name, completeConfig[name]]),
  ) as typeof completeConfig
}

export type ConfigForm = SettingsForm<Required<EnergyConfig>>

export function useConfigForm(): ConfigForm {
  const energy = useEnergyStore()
  return useSettingsForm({
    initial: initialConfig,
    async load() {
      await energy.loadConfig()
      return toConfigForm(energy.config)
    },
    save: (config) => energy.saveConfig(config),
    successText: () => 'Energy settings saved',
  })
}

/** A price bracket while it is being edited. Its price can still be missing. */
export type BracketDraft = Omit<TariffBracket, 'pricePerKwh'> & { pricePerKwh: number | null }
export type TariffForm = SettingsForm<{ brackets: BracketDraft[] }>

/** The form for the home's first tariff. If the hub has more tariffs, they stay unchanged. */
export function useTariffForm(): TariffForm {
  const energy = useEnergyStore()
  /** The shown tariff. The hub may list the tariffs in another order when they are loaded again. */
  let tariffId: string | undefined
  return useSettingsForm({
    initial: { brackets: [] as BracketDraft[] },
    async load() {
      await energy.loadTariffs()
      const tariff = energy.tariffs.find(({ id }) => id === tariffId) ?? energy.tariffs[0]
      tariffId = tariff?.id
      const brackets = tariff?.brackets ?? []
      return {
        brackets: brackets.map((bracket) => ({
          ...bracket,
          pricePerKwh: bracket.pricePerKwh === '' ? null : bracket.pricePerKwh,
        })),
      }
    },
    save: ({ brackets }) =>
      energy.saveTariff(tariffId, {
        brackets: brackets.map((bracket) => ({
          ...bracket,
          pricePerKwh: bracket.pricePerKwh ?? '',
        })),
      }),
    successText: () => 'Tariffs saved',
    merge: mergeByEntry('brackets', ({ startTime }: BracketDraft) => startTime),
  })
}

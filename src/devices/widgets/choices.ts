import { computed, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiJson } from '@/core/transport'
import type { Device } from '@/devices/model/types'

/** An option of a device value that is set by a number, such as a fan speed. */
export interface Choice {
  value: number
  label: string
}

const toChoices = (options: unknown): Choice[] =>
  Array.isArray(options)
    ? options.map(({ value, label }) => ({ value: Number(value), label: String(label) }))
    : []

/**
 * Returns the options of a device value. They come from the device's record, otherwise from the hub
 * after `load` was called, otherwise from `defaultChoices`.
 */
export function useChoices(device: () => Device, valueKey: string, defaultChoices: Choice[]) {
  const value = computed(() => device().deviceValues?.find((item) => item.valueKey === valueKey))
  const recordChoices = computed(() => toChoices(value.value?.enum_options))
  const loadedChoices = ref<Choice[]>([])
  const deviceChoices = computed(() =>
    recordChoices.value.length ? recordChoices.value : loadedChoices.value,
  )

  async function load() {
    if (!value.value?.id || recordChoices.value.length) return
    try {
      const path = apiPath`/devices/values/${value.value.id}/options`
      loadedChoices.value = toChoices(
        (await apiJson<{ enum_options?: unknown } | null>(path))?.enum_options,
      )
    } catch {
      // Without a response, `choices` contains the default choices.
    }
  }

  return {
    value,
    deviceChoices,
    choices: computed(() => (deviceChoices.value.length ? deviceChoices.value : defaultChoices)),
    load,
  }
}

export const labelOf = (choices: Choice[], value: number | null): string =>
  choices.find((choice) => choice.value === value)?.label ?? ''

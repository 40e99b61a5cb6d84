import { computed, ref } from 'vue'
import { apiPath } from '@/core/apiPath'
import { apiJson } from '@/core/transport'
import type { Device } from '@/devices/model/types'

/** An option of a device value that is set by a number, such as a fan speed. */
export interface Choice {
  value: number
  label: string
}

const listOf = (options: unknown): Choice[] =>
  Array.isArray(options)
    ? options.map(({ value, label }) => ({ value: Number(value), label: String(label) }))
    : []

/**
 * Returns the options of a device value. They come from the device's record, otherwise from the hub
 * after `load` was called, otherwise from `usual`.
 */
export function useChoices(device: () => Device, valueKey: string, usual: Choice[]) {
  const value = computed(() => device().deviceValues?.find((item) => item.valueKey === valueKey))
  const own = computed(() => listOf(value.value?.enum_options))
  const loaded = ref<Choice[]>([])
  const named = computed(() => (own.value.length ? own.value : loaded.value))

  async function load() {
    if (!value.value?.id || own.value.length) return
    try {
      const path = apiPath`/devices/values/${value.value.id}/options`
      loaded.value = listOf((await apiJson<{ enum_options?: unknown } | null>(path))?.enum_options)
    } catch {
      // The usual options are shown instead.
    }
  }

  return {
    value,
    named,
    choices: computed(() => (named.value.length ? named.value : usual)),
    load,
  }
}

export const labelOf = (choices: Choice[], value: number | null): string =>
  choices.find((choice) => choice.value === value)?.label ?? ''

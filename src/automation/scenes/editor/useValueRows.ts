import { computed, ref, shallowRef, watch } from 'vue'
import { apiPath } from '@/core/apiPath'
import { eachLimited, latestWins } from '@/core/async'
import { apiJson } from '@/core/transport'
import type { EnumOption } from '@/devices/model/types'
import { useEntitiesStore } from '@/devices/model/useEntitiesStore'
import type { SceneAction } from '../types'
import { rowsOf, type ValueRow } from './valueRows'

const PARALLEL_READS = 4

/** The table of what a scene can set in a room, made anew for another room or other actions. */
export function useValueRows(roomId: () => string | null, actions: () => readonly SceneAction[]) {
  const entities = useEntitiesStore()
  const rows = ref<ValueRow[]>([])
  const building = shallowRef(false)
  const latest = latestWins()

  async function build() {
    const isLatest = latest()
    const room = roomId()
    const next = room ? rowsOf(entities.devices, room, actions()) : []
    building.value = true
    await eachLimited(next, PARALLEL_READS, readOptions)
    if (!isLatest()) return
    rows.value = next
    building.value = false
  }
  watch([roomId, actions], build, { immediate: true })

  /** Without an answer there is nothing to choose from; the value stays as it is. */
  async function readOptions(row: ValueRow) {
    if (row.trait.trait_type !== 'Enum') return
    const answer = await apiJson<{ enum_options?: EnumOption[] } | null>(
      apiPath`/devices/values/${row.valueId}/options`,
    ).catch(() => null)
    row.trait.enum_options = answer?.enum_options ?? []
    const [first] = row.trait.enum_options
    if (first && !row.included) row.targetValue = first.value
  }

  return { rows, building, isReady: computed(() => !building.value && rows.value.length > 0) }
}
